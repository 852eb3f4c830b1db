import type { SickReportRecord } from '../../../../shared/frames/index.ts'
import { useTimeApi } from '../sync.ts'
import { usePendingMarks } from './pending-marks.ts'

/** The two writes of the inbox's "Off sick" list. `ackedSick` are the acknowledgements that `listed` doesn't show yet. */
export function useSickAcks(communityId: string, listed: readonly SickReportRecord[]) {
  const { ackSickReport, setSickStep } = useTimeApi(({ ackSickReport, setSickStep }) => ({
    ackSickReport,
    setSickStep,
  }))
  const { marked, markOnce } = usePendingMarks<string>(listed)
  return {
    ackedSick: marked,
    onAckSick: (reportId: string) => markOnce(reportId, () => ackSickReport(communityId, reportId)),
    onSetStep: (reportId: string, week: number, done: boolean) => setSickStep(communityId, reportId, week, done),
  }
}
