import Download from 'lucide-react/icons/download'
import type { LeaveBalanceRecord } from '../../../../shared/frames/index.ts'
import { usePeople } from '../../../domains/communities/index.ts'
import {
  downloadText,
  FILE_NOT_SAVED,
  fileSlug,
  payrollPerson,
  statementCsv,
  statementCsvLines,
  useTimeApi,
  useTimeReads,
} from '../../../domains/time/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import { LoadNote } from '../common/index.ts'
import styles from './leave.module.css'

interface StatementProps {
  communityId: string
  userId: string
  year: string
  typeName(typeId: string): string
}

export function StatementDownload({
  communityId,
  userId,
  balance,
  year,
  typeName,
}: StatementProps & { balance: LeaveBalanceRecord }) {
  const person = payrollPerson(usePeople(communityId)?.get(userId))
  const toast = useToast()
  async function download() {
    const text = statementCsv(year, person, statementCsvLines(balance, year, typeName))
    const outcome = await downloadText(`leave-statement-${fileSlug(person.name)}-${year}.csv`, text)
    if (outcome === 'failed') toast(FILE_NOT_SAVED, 'error')
  }
  return (
    <Button type="button" variant="ghost" className={`small ${styles.action}`} onClick={download}>
      <Download className="icon xs" aria-hidden />
      Download statement (CSV)
    </Button>
  )
}

export function MemberStatementExport(props: StatementProps) {
  const { communityId, userId, year } = props
  const { timedOut, retry } = useTimeReads([{ type: 'leave-balance-req', communityId, userId, leaveYear: year }], {
    refresh: true,
  })
  const balance = useTimeApi((api) => api.leaveBalances[communityId]?.[userId]?.[year])
  if (balance) return <StatementDownload {...props} balance={balance} />
  return (
    <LoadNote failed={timedOut} loading="Loading the statement…" failure="The statement didn’t load." onRetry={retry} />
  )
}
