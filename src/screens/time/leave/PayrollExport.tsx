import Download from 'lucide-react/icons/download'
import { useState } from 'react'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import {
  downloadText,
  FILE_NOT_SAVED,
  fileSlug,
  type LeavePayroll,
  payrollCsv,
  payrollPerson,
  useConfirmedWrite,
  useRosterLoad,
  useTimeApi,
} from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsRetry } from '../../../ground/ui/rows/index.ts'
import styles from './leave.module.css'

interface Line {
  text: string
  tone?: 'ok' | 'error'
}

/** Every export is asked from the server, which records it in the audit log. */
export function PayrollExport({ community, year }: { community: CommunityRecord; year: string }) {
  const { people, timedOut, retry } = useRosterLoad(community.id)
  const payroll = useTimeApi((api) => api.leavePayrolls[community.id])
  const requestLeavePayroll = useTimeApi((api) => api.requestLeavePayroll)
  const [outcome, setOutcome] = useState<Line | null>(null)

  async function save({ rows, types }: LeavePayroll) {
    const text = payrollCsv(year, rows, types, (userId) => payrollPerson(people?.get(userId)))
    const saved = await downloadText(`payroll-${fileSlug(community.name)}-${year}.csv`, text)
    if (saved === 'saved') setOutcome({ text: `Exported ${year} for ${plural(rows.length, 'member')}.`, tone: 'ok' })
    if (saved === 'failed') setOutcome({ text: FILE_NOT_SAVED, tone: 'error' })
  }
  const ask = useConfirmedWrite({
    frameType: 'leave-payroll-req',
    ref: community.id,
    current: payroll,
    send(leaveYear: string) {
      setOutcome(null)
      requestLeavePayroll(community.id, leaveYear)
    },
    landed: (answer, leaveYear) => answer?.leaveYear === leaveYear,
    onLanded: () => void (payroll && save(payroll)),
    onFailed: () => setOutcome({ text: 'The export didn’t arrive. Try again.', tone: 'error' }),
  })

  function status(): Line | null {
    if (!people)
      return timedOut
        ? { text: 'The member list didn’t load.', tone: 'error' }
        : { text: 'Waiting for the member list…' }
    return ask.busy ? { text: 'Preparing the export…' } : outcome
  }
  const line = status()
  return (
    <div className={styles.trailing}>
      <Button type="button" unavailable={ask.locked || !people} onClick={() => ask.start(year)}>
        <Download className="icon s" aria-hidden />
        {ask.busy ? 'Preparing…' : `Export ${year} as CSV`}
      </Button>
      <StatusLine tone={line?.tone}>{line?.text}</StatusLine>
      {timedOut && <SettingsRetry onRetry={retry} />}
    </div>
  )
}
