// What screens read of a company's time. Not built yet: nothing waits, and no work location is known.
import type { CommunityRecord } from '../../../shared/frames/index.ts'
import type { WorkDay, WorkOffice } from '../../../shared/time/work-location.ts'
import type { Roster } from '../communities/index.ts'

export interface WorkLocationRead {
  /** The community is a company whose server offers work locations, and it hasn't switched them off. */
  enabled: boolean
  offices: readonly WorkOffice[]
  covers(from: string, to: string): boolean
  /** The member's own marks, laid over their weekly pattern. */
  dayOf(userId: string, day: string): WorkDay
}

const NOTHING_KNOWN: WorkLocationRead = { enabled: false, offices: [], covers: () => false, dayOf: () => ({}) }

/** Asks the server for the wanted days that are missing. */
export const useWorkLocationRead = (
  _community: CommunityRecord | undefined,
  _wanted: { from: string; to: string } | undefined,
  _roster?: Roster,
): WorkLocationRead => NOTHING_KNOWN

/** The requests that wait for this person's decision, plus the unacknowledged sick reports that they may handle. */
export const useCalendarWaiting = (_community: CommunityRecord): number => 0
