import { memo } from 'react'
import type { EmojiEntry } from '../../../../shared/emoji/catalogue.ts'
import { applySkinTone } from '../../../../shared/emoji/skin-tones.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Emoji } from '../Emoji.tsx'
import { keepFocus } from './focus.ts'
import type { VirtualRow } from './layout.ts'
import styles from './PickerContent.module.css'

interface CellProps {
  tone: number
  onPick(entry: EmojiEntry): void
}

const Cell = ({ entry, tone, onPick }: CellProps & { entry: EmojiEntry }) => (
  <button
    type="button"
    className={classNames('bare', styles.cell)}
    title={`:${entry.names[0]}:`}
    aria-label={entry.names[0]}
    onMouseDown={keepFocus}
    onClick={() => onPick(entry)}
  >
    <Emoji char={applySkinTone(entry.char, tone)} />
  </button>
)

const Row = memo(function Row({ row, ...cell }: CellProps & { row: VirtualRow }) {
  const place = { top: row.top, height: row.height }
  if ('label' in row) {
    return (
      <div className={classNames('cut', styles.header)} style={place}>
        {row.label}
      </div>
    )
  }
  return (
    <div className={styles.cells} style={place} data-cells>
      {row.items.map((entry) => (
        <Cell key={entry.char} entry={entry} {...cell} />
      ))}
    </div>
  )
})

export const VirtualRows = memo(function VirtualRows({ rows, ...cell }: CellProps & { rows: readonly VirtualRow[] }) {
  return rows.map((row) => <Row key={row.id} row={row} {...cell} />)
})
