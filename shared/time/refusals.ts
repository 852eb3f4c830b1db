// Why a write of leave, hours or sickness is refused. The page explains a disabled control in the service's words.
import { MAX_LEAVE_REQUEST_DAYS, MAX_SELF_DAY_MINUTES } from './limits.ts'

/**
 * Refusals with nothing variable in them are plain strings. Those that name a day or a count are
 * functions, so a caller has to call them to get the text. The limits are filled in from the
 * imported constants, which keeps the wording in step with them.
 */
export const TIME_REFUSALS = {
  noSchedule: 'You have no working schedule yet, so leave cannot be priced.',
  // The day goes into the sentence exactly as passed, here and in the other functions that take
  // one, so the caller chooses how it reads.
  notInForce: (day: string) => `No working schedule was in force on ${day}, so leave cannot be priced for it.`,
  maxPendingLeave:
    'You already have the maximum number of open leave requests. Wait for one to be decided, or withdraw one.',
  // For a clash over the day as a whole; `leaveOverlapHours` is the narrower wording for a clash
  // within certain hours.
  leaveOverlap: (day: string) => `You already have approved leave on ${day}.`,
  leaveOverlapHours: (day: string) => `You already have approved leave during those hours on ${day}.`,
  leaveHours: 'Leave for part of a day must cover a single day and start before it ends.',
  nothingToTakeHours: 'You do not work during those hours, so there is no leave to take.',
  // Names the balance as the reason: the leave would stay charged for a day that is worked after
  // all. `dayInsideLeave` gives the other reason, a calendar that contradicts the leave.
  dayCoveredByLeave: (day: string) =>
    `${day} is covered by approved leave. Someone who manages leave has to undo it first — changing the day directly would leave the balance charged for time that is now worked.`,
  dayInsideLeave: (day: string) =>
    `${day} falls inside approved leave. Someone who manages leave has to undo that leave first — making it a working day directly would leave the leave and the calendar disagreeing.`,
  // The limit is kept in minutes and told in hours, so 720 would read as 12 and 750 as 12.5.
  dayTooLong: (day: string) =>
    `${day} would have more than ${MAX_SELF_DAY_MINUTES / 60} hours of work. Spread the hours over more days.`,
  cancelLeaveStarted:
    'This leave has already started, so it can no longer be cancelled here. Ask someone who manages leave to undo it.',
  cancelLeaveNoSchedule:
    'You have no working schedule any more, so this leave cannot be cancelled here. Ask someone who manages leave to undo it.',
  // Speaks to the member about their own day, so it offers cancelling first, which
  // `cancelLeaveStarted` rules out once the leave has begun.
  ownDayCoveredByLeave: (day: string) =>
    `${day} is time off. Cancel that leave first if it has not started yet, or ask someone who manages leave to change it.`,
  // The day here is the one the open report starts from, while `sickOverlap` takes a day that an
  // earlier report covers.
  sickAlreadyOpen: (day: string) => `There is already an open sick report from ${day}. End that one first.`,
  sickOverlap: (day: string) => `An earlier sick report already covers ${day}. Start this one on a later day.`,
  sickTooOften:
    'Too many sick reports were made today. If this one is real, ask someone who manages leave to record it tomorrow, or contact them directly.',
  sickWithdrawFiled:
    'Someone who manages leave recorded this for you, so only they can withdraw it. You can still say you are back.',
  sickLedgerFull:
    'This cannot be recorded right now: too many leave changes are on record for this year. Ask someone who manages leave.',
  reportSickRank: 'You cannot record sickness for someone with an equal or higher role.',
  sickNoSchedule:
    'There is no working schedule yet, so there are no working days to report. Ask someone who manages schedules.',
  nothingToTake: 'You do not work on any of those days, so there is no leave to take.',
  leaveSpan: `Leave must run forwards and cover at most ${MAX_LEAVE_REQUEST_DAYS} days.`,
  setLeaveRank: 'You cannot set the leave of someone with an equal or higher role.',
  payoutRank: 'You cannot record a payout for someone with an equal or higher role.',
  undoLeaveRank: 'You cannot undo the leave of someone with an equal or higher role.',
  decideLeaveRank: 'You cannot decide the leave of someone with an equal or higher role.',
  setScheduleRank: 'You cannot set the schedule of someone with an equal or higher role.',
  // Only a count of 1 gets the singular wording: 3 gives "3 approved leave requests", and 0 would
  // give "0 approved leave requests".
  contractRepriceNeedsLeave: (count: number) => {
    const what = count === 1 ? 'an approved leave request' : `${count} approved leave requests`
    return `This changes ${what}, so it also needs someone who manages leave. Ask them to make this change.`
  },
  // The day is one that would lose its schedule while leave is still charged on it.
  contractUnpricesLeave: (day: string) =>
    `This leaves ${day} without a working schedule, but approved leave is charged on it. Someone who manages leave has to undo that leave first.`,
  contractImpactUnseen: 'This change re-prices approved leave. Look at what it changes before saving it.',
  contractImpactStale:
    'What this change does to approved leave has changed since you looked. Check it again before saving.',
} as const
