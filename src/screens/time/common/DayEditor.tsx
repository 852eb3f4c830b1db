import Plus from 'lucide-react/icons/plus'
import X from 'lucide-react/icons/x'
import { useEffect, useRef, useState } from 'react'
import type { DayBlock, DayBlocks } from '../../../../shared/frames/index.ts'
import { blockEnd, dayBlockMinutes, nextBlockSeed } from '../../../../shared/time/hours/blocks.ts'
import { MAX_BLOCKS_PER_DAY, MINUTES_PER_DAY } from '../../../../shared/time/limits.ts'
import { formatMinutes, minutesToHhmm, parseHhmm } from '../../../../shared/time/minutes.ts'
import { Button, IconButton } from '../../../ground/ui/controls/index.ts'
import styles from './DayEditor.module.css'

/** A time field knows no "24:00". */
export const timeInputValue = (minute: number): string => minutesToHhmm(minute >= MINUTES_PER_DAY ? 0 : minute)

export const endMinuteFrom = (parsed: number, start: number): number =>
  parsed === 0 && start > 0 ? MINUTES_PER_DAY : parsed

const between = (startMinute: number, end: number): DayBlock => ({
  startMinute,
  minutes: Math.max(0, end - startMinute),
})

/** Shows what is typed until it is left: the "1" of "17:00" is an end before the start, and mustn't be put right. */
function TimeInput({ label, minute, onChange }: { label: string; minute: number; onChange(minute: number): void }) {
  const [typed, setTyped] = useState<string | null>(null)
  function type(text: string, focused: boolean) {
    setTyped(focused ? text : null)
    const parsed = parseHhmm(text)
    if (parsed !== null) onChange(parsed)
  }
  return (
    <input
      type="time"
      className="input"
      aria-label={label}
      value={typed ?? timeInputValue(minute)}
      onChange={({ target }) => type(target.value, target === document.activeElement)}
      onBlur={() => setTyped(null)}
    />
  )
}

interface DayEditorProps {
  name: string
  /** Kept in the order in which they were made. */
  blocks: DayBlocks
  onChange(blocks: DayBlock[]): void
}

export function DayEditor({ name, blocks, onChange }: DayEditorProps) {
  const addButton = useRef<HTMLButtonElement>(null)
  // A full day has no button to focus until the block is gone.
  const [removals, setRemovals] = useState(0)
  useEffect(() => void (removals > 0 && addButton.current?.focus()), [removals])

  function remove(at: number) {
    onChange(blocks.toSpliced(at, 1))
    setRemovals(removals + 1)
  }
  const total = dayBlockMinutes(blocks)

  return (
    <fieldset className={styles.day} aria-label={name}>
      <div className={styles.head}>
        <span>{name}</span>
        <span className="num">{total > 0 ? formatMinutes(total) : '—'}</span>
      </div>
      {blocks.map((block, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a block has only its place, and its times change under the cursor
        <div key={at} className={styles.block}>
          <TimeInput
            label={`${name} start`}
            minute={block.startMinute}
            onChange={(start) => onChange(blocks.with(at, between(start, blockEnd(block))))}
          />
          <span aria-hidden>–</span>
          <TimeInput
            label={`${name} end`}
            minute={blockEnd(block)}
            onChange={(end) =>
              onChange(blocks.with(at, between(block.startMinute, endMinuteFrom(end, block.startMinute))))
            }
          />
          <IconButton small icon={X} label={`Remove this ${name} block`} onClick={() => remove(at)} />
        </div>
      ))}
      {blocks.length < MAX_BLOCKS_PER_DAY && (
        <Button
          ref={addButton}
          type="button"
          variant="ghost"
          className={`small ${styles.add}`}
          onClick={() => onChange([...blocks, nextBlockSeed(blocks)])}
        >
          <Plus className="icon s" aria-hidden />
          Add a block
        </Button>
      )}
    </fieldset>
  )
}
