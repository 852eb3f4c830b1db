/*
 * Stacks the sick, balance and requests cards of a member's own time under a line that offers a
 * refresh when retries have not brought fresh data.
 */
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import type { MyTime } from '../../../domains/time/index.ts'
import { StatusLine } from '../../../ground/ui/controls/index.ts'
import { BalanceCard } from './BalanceCard.tsx'
import styles from './member.module.css'
import { RequestsCard } from './RequestsCard.tsx'
import { SickCard } from './SickCard.tsx'

interface MyTimeHomeProps {
  community: CommunityRecord
  t: MyTime
  onAsk(): void
}

export function MyTimeHome({ community, t, onAsk }: MyTimeHomeProps) {
  // The StatusLine stays in place while it has nothing to say; just its content comes and goes.
  // onAsk goes to the balance card alone.
  return (
    <div className={styles.column}>
      <StatusLine>
        {t.staleAfterRetries && (
          <>
            This may be out of date.{' '}
            <button type="button" className="link" onClick={t.retry}>
              Refresh
            </button>
          </>
        )}
      </StatusLine>
      <SickCard community={community} t={t} />
      <BalanceCard communityId={community.id} t={t} onAsk={onAsk} />
      <RequestsCard community={community} t={t} />
    </div>
  )
}
