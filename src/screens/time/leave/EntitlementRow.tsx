import ChevronDown from 'lucide-react/icons/chevron-down'
import ChevronRight from 'lucide-react/icons/chevron-right'
import { memo, type ReactNode, useId } from 'react'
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
const FIXED_COLUMNS = 4

export interface TableShape extends EntitlementTerms {
  selfId: string
  showsCarried: boolean
  showsSick: boolean
  offersPayouts: boolean
  /** Rows that the viewer may edit have details. */
  opens: boolean
}

/** A narrow pane shows them before the figures, in each member's block. */
export const columnNames = (year: string) => ({
  leave: `Leave for ${year}`,
  taken: 'Taken',
  carried: 'Carried, left',
  sick: `Sick for ${year}`,
})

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
  const { year, showsCarried, showsSick } = shape
  const detailId = useId()
  const columns = columnNames(year)
  const opens = shape.opens && row.canEdit
  const open = opens && Boolean(detail)
  const [Chevron, toggle] = [open ? ChevronDown : ChevronRight, toggleTexts(shape, row)]
  return (
    <>
      <tr aria-rowindex={index + 2} data-setting-id={row.userId === shape.selfId ? ENTITLEMENT_SELF_JUMP : undefined}>
        <th scope="row">
          <bdi>{name}</bdi>{' '}
          {!row.hasContract && (
            <SettingsChip tone="warn" title="No working hours are recorded for them, so their leave can’t be priced">
              No contract
            </SettingsChip>
          )}
        </th>
        <td data-column={columns.leave}>
          {row.canEdit ? <EntitlementFields terms={shape} row={row} name={name} /> : entitlementCell(row, shape.splits)}
        </td>
        <td data-column={columns.taken}>{row.usedMinutes > 0 ? formatMinutes(row.usedMinutes) : NOTHING}</td>
        {showsCarried && <td data-column={columns.carried}>{carriedCell(row, year)}</td>}
        {showsSick && <td data-column={columns.sick}>{sickCell(row)}</td>}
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
          <td colSpan={FIXED_COLUMNS + Number(showsCarried) + Number(showsSick)}>{detail}</td>
        </tr>
      )}
    </>
  )
})
