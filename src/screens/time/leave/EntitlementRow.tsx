import ChevronDown from 'lucide-react/icons/chevron-down'
import ChevronRight from 'lucide-react/icons/chevron-right'
import { memo, type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import type { LeaveSetupRow } from '../../../../shared/frames/index.ts'
import { leaveCarryExpiryLabel } from '../../../../shared/time/leave/carry-policy.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { describeSickBalance } from '../../../../shared/time/sick.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { SettingsChip } from '../../../ground/ui/rows/index.ts'
import { ENTITLEMENT_SELF_JUMP } from '../common/index.ts'
import { EntitlementFields, type EntitlementTerms } from './EntitlementFields.tsx'
import { storedStatutory } from './entitlement-edit.ts'
import styles from './table.module.css'

const NOTHING = '—'

export interface TableShape extends EntitlementTerms {
  selfId: string
  showsCarried: boolean
  showsSick: boolean
  offersPayouts: boolean
  /** Rows that the viewer may edit have details. */
  opens: boolean
}

export const hasPayouts = (shape: TableShape, row: LeaveSetupRow): boolean =>
  shape.offersPayouts && row.carriedMinutes !== undefined

function entitlementCell(row: LeaveSetupRow, splits: boolean): ReactNode {
  if (row.entitlementMinutes === null) return <span className={styles.muted}>Not set</span>
  const statutory = splits ? storedStatutory(row) : undefined
  return (
    formatMinutes(row.entitlementMinutes) + (statutory === undefined ? '' : ` · ${formatMinutes(statutory)} statutory`)
  )
}

function carriedCell(
  { carriedMinutes: left, carriedAtRiskMinutes: atRisk, carriedExpiresOn: day }: LeaveSetupRow,
  year: string,
): ReactNode {
  if (left === undefined) return NOTHING
  const figure = formatMinutes(left) + (left < 0 ? ' over' : '')
  if (!atRisk || !day) return figure
  return (
    <>
      {figure}{' '}
      <span className={styles.expiry}>
        · {formatMinutes(atRisk)} expires {leaveCarryExpiryLabel(day, year)}
      </span>
    </>
  )
}

function sickCell({ sick }: LeaveSetupRow): string {
  const figure = sick && describeSickBalance(sick, null).figure
  return figure ? figure + (sick.allowanceFrom === 'member' ? ' · own figure' : '') : NOTHING
}

interface Column {
  /** A narrow pane shows it before the figure, in each member's block. */
  heading(year: string): string
  isShown?(shape: TableShape): boolean
  cell(row: LeaveSetupRow, shape: TableShape, name: string): ReactNode
}

const COLUMNS: readonly Column[] = [
  {
    heading: (year) => `Leave for ${year}`,
    cell: (row, shape, name) =>
      row.canEdit ? <EntitlementFields terms={shape} row={row} name={name} /> : entitlementCell(row, shape.splits),
  },
  { heading: () => 'Taken', cell: ({ usedMinutes }) => (usedMinutes > 0 ? formatMinutes(usedMinutes) : NOTHING) },
  {
    heading: () => 'Carried, left',
    isShown: ({ showsCarried }) => showsCarried,
    cell: (row, { year }) => carriedCell(row, year),
  },
  { heading: (year) => `Sick for ${year}`, isShown: ({ showsSick }) => showsSick, cell: sickCell },
]

/** Between the member's name and the button that opens their details. */
export const columnsOf = (shape: TableShape): Column[] => COLUMNS.filter(({ isShown }) => isShown?.(shape) ?? true)

function toggleTexts(shape: TableShape, row: LeaveSetupRow) {
  if (shape.showsSick) return { text: 'Details', whose: 'details' }
  return hasPayouts(shape, row)
    ? { text: 'Payouts & leave', whose: 'payouts and approved leave' }
    : { text: 'Approved leave', whose: 'approved leave' }
}

interface EntitlementRowProps {
  /** Among all members, drawn or not. */
  index: number
  shape: TableShape
  row: LeaveSetupRow
  name: string
  /** Given while the row is open. */
  detail?: ReactNode
  onToggle(userId: string): void
}

export const EntitlementRow = memo(function EntitlementRow({
  index,
  shape,
  row,
  name,
  detail,
  onToggle,
}: EntitlementRowProps) {
  const detailId = useId()
  const columns = columnsOf(shape)
  const opens = shape.opens && row.canEdit
  const open = opens && Boolean(detail)
  const line = useRef<HTMLTableRowElement>(null)
  // The details that close above take their height away, and with it the name of whose these are.
  useLayoutEffect(() => void (open && line.current?.scrollIntoView({ block: 'nearest' })), [open])
  const [Chevron, toggle] = [open ? ChevronDown : ChevronRight, toggleTexts(shape, row)]
  return (
    <>
      <tr
        ref={line}
        aria-rowindex={index + 2}
        data-setting-id={row.userId === shape.selfId ? ENTITLEMENT_SELF_JUMP : undefined}
      >
        <th scope="row">
          <bdi>{name}</bdi>{' '}
          {!row.hasContract && (
            <SettingsChip tone="warn" title="No working hours are recorded for them, so their leave can’t be priced">
              No contract
            </SettingsChip>
          )}
        </th>
        {columns.map(({ heading, cell }) => (
          <td key={heading(shape.year)} data-column={heading(shape.year)}>
            {cell(row, shape, name)}
          </td>
        ))}
        <td>
          {opens && (
            <Button
              type="button"
              className={`bare ${styles.toggle}`}
              aria-label={`${name}’s ${toggle.whose}`}
              aria-expanded={open}
              aria-controls={open ? detailId : undefined}
              onClick={() => onToggle(row.userId)}
            >
              {toggle.text}
              <Chevron className="icon xs" aria-hidden />
            </Button>
          )}
        </td>
      </tr>
      {open && (
        <tr id={detailId} className={styles.detail}>
          <td colSpan={columns.length + 2}>{detail}</td>
        </tr>
      )}
    </>
  )
})
