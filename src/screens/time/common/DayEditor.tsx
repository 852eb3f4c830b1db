import Plus from 'lucide-react/icons/plus'
import X from 'lucide-react/icons/x'
import { useEffect, useRef, useState } from 'react'
import type { DayBlock, DayBlocks } from '../../../../shared/frames/index.ts'
import { blockEnd, dayBlockMinutes, nextBlockSeed } from '../../../../shared/time/hours/blocks.ts'
import { MAX_BLOCKS_PER_DAY, MINUTES_PER_DAY } from '../../../../shared/time/limits.ts'
import { formatMinutes, minutesToHhmm, parseHhmm } from '../../../../shared/time/minutes.ts'
import { Button, IconButton, TimeField } from '../../../ground/ui/controls/index.ts'
import styles from './DayEditor.module.css'

/** The day's last midnight is shown as "00:00", like its first. */
export const timeInputValue = (minute: number): string => minutesToHhmm(minute >= MINUTES_PER_DAY ? 0 : minute)

export const endMinuteFrom = (parsed: number, start: number): number =>
  parsed === 0 && start > 0 ? MINUTES_PER_DAY : parsed

const between = (startMinute: number, end: number): DayBlock => ({
  startMinute,
  minutes: Math.max(0, end - startMinute),
})

interface EndFieldProps {
  label: string
  minute: number
  onChange(minute: number): void
}

/** Sets one end of a block. What is no time changes nothing. */
function EndField({ label, minute, onChange }: EndFieldProps) {
  const read = (time: string) => {
    const parsed = parseHhmm(time)
    if (parsed !== null) onChange(parsed)
  }
  return <TimeField label={label} labelHidden value={timeInputValue(minute)} onTime={read} />
}

interface DayEditorProps {
  name: string
  /** Kept in the order in which they were made. */
  blocks: DayBlocks
  onChange(blocks: DayBlock[]): void
}

export function DayEditor({ name, blocks, onChange }: DayEditorProps) {
  const addButton = useRef<HTMLButtonElement>(null)
  const [presses, setPresses] = useState(0)
  // A full day has no button to focus until a block is gone, and a new block pushes it down.
  useEffect(() => {
    if (presses === 0) return
    addButton.current?.focus()
    addButton.current?.scrollIntoView({ block: 'nearest' })
  }, [presses])

  function change(next: DayBlock[]) {
    onChange(next)
    setPresses(presses + 1)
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
          <EndField
            label={`${name} start`}
            minute={block.startMinute}
            onChange={(start) => onChange(blocks.with(at, between(start, blockEnd(block))))}
          />
          <span aria-hidden>–</span>
          <EndField
            label={`${name} end`}
            minute={blockEnd(block)}
            onChange={(end) =>
              onChange(blocks.with(at, between(block.startMinute, endMinuteFrom(end, block.startMinute))))
            }
          />
          <IconButton
            small
            icon={X}
            label={`Remove this ${name} block`}
            onClick={() => change(blocks.toSpliced(at, 1))}
          />
        </div>
      ))}
      {blocks.length < MAX_BLOCKS_PER_DAY && (
        <Button
          ref={addButton}
          type="button"
          variant="ghost"
          className={`small ${styles.add}`}
          onClick={() => change([...blocks, nextBlockSeed(blocks)])}
        >
          <Plus className="icon s" aria-hidden />
          Add a block
        </Button>
      )}
    </fieldset>
  )
}
