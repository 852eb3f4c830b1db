/*
 * Lists the member's leave and hours requests together in one card. The card waits for the leave
 * requests before it draws a list; myRequestItems then joins them with the hours requests, and the
 * kind of each item picks the row component.
 */
import TreePalm from 'lucide-react/icons/tree-palm'
import type { CommunityRecord, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { type MyTime, myRequestItems } from '../../../domains/time/index.ts'
import { EmptyState } from '../../../ground/ui/panes/index.ts'
import { TimeCard } from '../common/index.ts'
import { MyHoursRequestRow, MyTimeRequestRow } from './my-request-rows.tsx'
import { LoadState } from './notes.tsx'
import styles from './requests.module.css'

interface RequestsCardProps {
  community: CommunityRecord
  t: MyTime
}

function Requests({ community, t, mine }: RequestsCardProps & { mine: readonly LeaveRequestRecord[] }) {
  // Both lists must be known to be empty. While the hours requests are still unset the comparison
  // with 0 fails, so "Nothing yet" isn't claimed too early.
  if (mine.length === 0 && t.hoursMine?.length === 0) {
    return (
      <EmptyState icon={<TreePalm />} title="Nothing yet">
        Asking for time off shows what it costs before you send it.
      </EmptyState>
    )
  }
  // The kind is part of the key because the ids come from two separate lists and needn't differ
  // between them.
  return (
    <ul className={styles.list}>
      {myRequestItems(mine, t.hoursMine).map(({ kind, request }) => (
        <li key={`${kind}:${request.id}`}>
          {kind === 'leave' ? (
            <MyTimeRequestRow community={community} t={t} request={request} />
          ) : (
            <MyHoursRequestRow community={community} t={t} request={request} />
          )}
        </li>
      ))}
    </ul>
  )
}

export function RequestsCard({ community, t }: RequestsCardProps) {
  return (
    <TimeCard title="My requests">
      {t.mine ? <Requests community={community} t={t} mine={t.mine} /> : <LoadState t={t} what="Your requests" />}
    </TimeCard>
  )
}
