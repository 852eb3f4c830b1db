/*
 * Draws the board as stacked circles and the dart as a marker at the point that `dartHit` gives.
 */
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './Dart.module.css'
import { dartHit } from './rules.ts'
import { type SceneProps, useSettled } from './scene.ts'

const BOARD_RADIUS = 46
/**
 * Ordered from the largest to the smallest, because later circles paint over earlier ones. The
 * innermost has a radius of 46 * 0.16 = 7.36.
 */
const RINGS = [
  { part: 1, fill: 'var(--ink)', stroke: 'var(--steel)' },
  { part: 0.78, fill: 'var(--cream)' },
  { part: 0.56, fill: 'var(--green)' },
  { part: 0.34, fill: 'var(--cream)' },
  { part: 0.16, fill: 'var(--red)' },
]

export function Dart({ value, animate }: SceneProps) {
  // The marker has its final coordinates from the start; only the `thrown` class sets it apart
  // until this turns true. A 6 lands on the centre, 50 by 50.
  const settled = useSettled(animate)
  const { x, y } = dartHit(value)
  return (
    <svg viewBox="0 0 100 100" aria-hidden="true">
      {RINGS.map(({ part, ...paint }) => (
        <circle key={part} cx={50} cy={50} r={BOARD_RADIUS * part} {...paint} />
      ))}
      <g className={classNames(styles.marker, !settled && styles.thrown)}>
        <circle cx={x} cy={y} r={4.5} fill="var(--white)" stroke="var(--ink)" strokeWidth={0.8} />
        <circle cx={x} cy={y} r={2.4} fill="var(--blue)" />
      </g>
    </svg>
  )
}
