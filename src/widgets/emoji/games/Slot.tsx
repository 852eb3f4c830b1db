/*
 * Draws three reels that slide to the symbols decoded from the value. A reel is a strip of seven
 * cells that moves up by six, so the last cell ends in the window.
 */
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Emoji } from '../Emoji.tsx'
import { decodeSlot, SLOT_GLYPHS, SLOT_SYMBOLS, winsSlot } from './rules.ts'
import styles from './Slot.module.css'
import { type SceneProps, useSettled } from './scene.ts'

const REEL_LEN = 7
const LAST_CELL = REEL_LEN - 1
const CELLS = Array.from({ length: REEL_LEN }, (_, cell) => cell)

/**
 * The last cell is the target, and the ones before it count down through the symbols. For target 2
 * the cells hold 1, 0, 3, 2, 1, 0 and then 2.
 */
const glyphAt = (cell: number, target: number) =>
  SLOT_GLYPHS[cell === LAST_CELL ? target : (target + REEL_LEN - cell) % SLOT_SYMBOLS] ?? ''

interface ReelProps {
  /** The symbol that it stops at. */
  target: number
  /** In seconds. */
  delay: number
  animate: boolean
}

function Reel({ target, delay, animate }: ReelProps) {
  const shownCell = useSettled(animate) ? LAST_CELL : 0
  // The shift goes from 0 to -6 cells. The delay holds back only the transition, so a settled reel
  // is in place at once.
  const pose = { transform: `translateY(calc(${-shownCell} * var(--cell)))`, transitionDelay: `${delay}s` }
  return (
    <div className={styles.window}>
      <div className={styles.strip} style={pose}>
        {CELLS.map((cell) => (
          <span key={cell} className={styles.cell}>
            <Emoji char={glyphAt(cell, target)} />
          </span>
        ))}
      </div>
    </div>
  )
}

export function Slot({ value, animate }: SceneProps) {
  const [left, middle, right] = decodeSlot(value)
  // A win seen in history doesn't pulse. The delays below start the reels 0.35 s apart, from left
  // to right.
  return (
    <div className={classNames(styles.machine, animate && winsSlot(value) && styles.pulsing)}>
      <Reel target={left} delay={0.15} animate={animate} />
      <Reel target={middle} delay={0.5} animate={animate} />
      <Reel target={right} delay={0.85} animate={animate} />
    </div>
  )
}
