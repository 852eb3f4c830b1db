import { Fragment, useMemo, useState } from 'react'
import type { CommunityRecord, LeaveSetupRow } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import { expiryMonthsOf, extraExpiryMonthsOf } from '../../../../shared/time/leave/carry-policy.ts'
import { useLeaveSetupList, useNameOf, useRosterLoad } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useSameRecord, useStable } from '../../../ground/state/latest.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { useRowsInView } from '../../../ground/ui/rows/index.ts'
import { LoadNote, MemberApprovedLeave } from '../common/index.ts'
import { columnsOf, EntitlementRow, hasPayouts, type TableShape } from './EntitlementRow.tsx'
import { MemberPayouts } from './MemberPayouts.tsx'
import { MemberSickDetail } from './MemberSickDetail.tsx'
import { SickDefaultField } from './SickAllowances.tsx'
import { MemberStatementExport } from './StatementDownload.tsx'
import styles from './table.module.css'

const collator = new Intl.Collator()

const idOf = ({ userId }: LeaveSetupRow) => userId

function summary(rows: readonly LeaveSetupRow[], year: string): string {
  const unset = rows.filter((row) => row.entitlementMinutes === null).length
  const uncontracted = rows.filter((row) => !row.hasContract).length
  return [
    plural(rows.length, 'member'),
    unset > 0 ? `${unset} without leave set for ${year}` : 'everyone has leave set',
    ...(uncontracted > 0 ? [`${uncontracted} without a contract`] : []),
  ].join(' · ')
}

interface TableProps {
  community: CommunityRecord
  year: string
  typeName(typeId: string): string
  typeDeducts(typeId: string): boolean | undefined
  selfId: string
}

function MemberDetail({ row, paysOut, ...table }: TableProps & { row: LeaveSetupRow; paysOut: boolean }) {
  const { community, year, typeName, typeDeducts, selfId } = table
  const { leavePayroll, leaveApprovedList, sickPot } = useConnectionApi((api) => api.features)
  const nameOf = useNameOf(community.id, 'Someone')
  const [communityId, userId, name] = [community.id, row.userId, nameOf(row.userId)]
  return (
    <div className={styles.parts}>
      {paysOut && <MemberPayouts {...{ communityId, userId, name, year }} />}
      {leavePayroll && (
        <div>
          <MemberStatementExport {...{ communityId, userId, year, typeName }} />
        </div>
      )}
      {leaveApprovedList && (
        <div>
          <h4>Approved leave</h4>
          <MemberApprovedLeave {...{ community, userId, name, typeName, typeDeducts, nameOf }} />
        </div>
      )}
      {sickPot && <MemberSickDetail {...{ community, row, name, year, nameOf, selfId }} />}
    </div>
  )
}

function useTableShape({ community, year, selfId }: TableProps, rows: readonly LeaveSetupRow[]): TableShape {
  const { leaveBuckets, leavePayouts, leaveApprovedList, sickPot } = useConnectionApi((api) => api.features)
  const policy = community.leaveCarry
  return useSameRecord({
    communityId: community.id,
    year,
    selfId,
    splits: leaveBuckets === true,
    hasExpiry: Boolean(policy && (expiryMonthsOf(policy) ?? extraExpiryMonthsOf(policy)) !== null),
    showsCarried: rows.some((row) => row.carriedMinutes !== undefined),
    showsSick: sickPot === true,
    offersPayouts: leavePayouts === true,
    opens: leaveApprovedList === true || sickPot === true,
  })
}

/** Stands in for rows that aren't drawn. */
const Gap = ({ px }: { px: number }) =>
  px > 0 && (
    <tbody aria-hidden className={styles.gap}>
      <tr style={{ height: px }} />
    </tbody>
  )

function Entitlements({ rows, ...table }: TableProps & { rows: readonly LeaveSetupRow[] }) {
  const { community, year } = table
  const shape = useTableShape(table, rows)
  const { people } = useRosterLoad(community.id)
  const sorted = useMemo(() => {
    const nameOf = ({ userId }: LeaveSetupRow) => people?.get(userId)?.displayName ?? ''
    return rows.toSorted((a, b) => collator.compare(nameOf(a), nameOf(b)))
  }, [rows, people])
  const [openId, setOpenId] = useState<string | null>(null)
  const toggle = useStable((userId: string) => setOpenId(userId === openId ? null : userId))
  const view = useRowsInView<LeaveSetupRow, HTMLDivElement>({
    rows: sorted,
    keyOf: idOf,
    keptKey: table.selfId,
  })

  return (
    <>
      {shape.showsSick && <SickDefaultField communityId={community.id} year={year} />}
      <div ref={view.box} className={classNames(styles.scroll, view.isLong && styles.long)}>
        <table className={styles.table} aria-rowcount={rows.length + 1}>
          <caption>{summary(rows, year)}</caption>
          <thead>
            <tr>
              <th scope="col">Member</th>
              {columnsOf(shape).map(({ heading }) => (
                <th key={heading(year)} scope="col">
                  {heading(year)}
                </th>
              ))}
              <th scope="col">
                <span className="sr">{shape.showsSick ? 'Details' : 'Approved leave'}</span>
              </th>
            </tr>
          </thead>
          {view.drawn.map(({ row, index, gapPx }) => (
            <Fragment key={row.userId}>
              <Gap px={gapPx} />
              <tbody ref={view.measure} data-index={index} onFocus={() => view.touch(row.userId)}>
                <EntitlementRow
                  index={index}
                  shape={shape}
                  row={row}
                  name={people?.get(row.userId)?.displayName ?? 'Someone'}
                  detail={
                    row.userId === openId && <MemberDetail {...table} row={row} paysOut={hasPayouts(shape, row)} />
                  }
                  onToggle={toggle}
                />
              </tbody>
            </Fragment>
          ))}
          <Gap px={view.endGapPx} />
        </table>
      </div>
    </>
  )
}

/** Key it by the year. */
export function LeaveEntitlementsTable(table: TableProps) {
  const { rows, timedOut, retry } = useLeaveSetupList(table.community, table.year)
  if (rows) return <Entitlements {...table} rows={rows} />
  return (
    <LoadNote
      failed={timedOut}
      loading={`Loading the entitlements for ${table.year}…`}
      failure={`The entitlements for ${table.year} didn’t load.`}
      onRetry={retry}
    />
  )
}
