// The pots of a balance in words, for the balance card and the statement.
import type { CarriedBatch, LeavePots } from '../../frames/index.ts'
import { formatMinutes } from '../minutes.ts'
import { sumOf } from '../numbers.ts'
import { leaveCarryExpiryLabel } from './carry-policy.ts'
import { carriedBatches, entitlementSplitOf, expiryDaysOf } from './pots.ts'
import { previousLeaveYear } from './window.ts'

export interface StatementLine {
  what: string
  /**
   * Set on the line of an expired batch; null for hours that are left.
   */
  day: string | null
  minutes: number | null
}

interface CarriedBatchRow {
  /**
   * Kind and year together, such as 'statutory:2025', so it is unique as long as no two batches
   * share both.
   */
  key: string
  label: string
  /** What is left; null on the line of an expired batch. */
  minutes: number | null
  note: string | null
  value: string
  csv: StatementLine
}

const KIND_WORDS = { statutory: 'Statutory', extra: 'Extra' }

/**
 * Hours that are left take precedence: a batch with some left gets a 'left' row even if part of it
 * has expired. One with nothing left gets a row only if it has an expiry day and expired minutes;
 * otherwise the result is null and the caller drops it.
 */
function batchRow(batch: CarriedBatch, leaveYear: string): CarriedBatchRow | null {
  const { kind, fromYear, remainingMinutes: minutes, atRiskMinutes = 0, expiredMinutes = 0, expiresOn } = batch
  const [key, label] = [`${kind}:${fromYear}`, `${KIND_WORDS[kind]} hours from ${fromYear}`]
  const day = expiresOn && leaveCarryExpiryLabel(expiresOn, leaveYear)
  if (minutes > 0) {
    // An expiry day alone isn't enough for the note, since there must also be minutes at risk on
    // it.
    const note = day && atRiskMinutes > 0 ? `expires on ${day}` : null
    const what = note ? `${label} — left (${note})` : `${label} — left`
    return { key, label, minutes, note, value: `${formatMinutes(minutes)} left`, csv: { what, day: null, minutes } }
  }
  if (!expiresOn || expiredMinutes <= 0) return null
  const csv = { what: `${label} — expired`, day: expiresOn, minutes: expiredMinutes }
  return { key, label, minutes: null, note: null, value: `${formatMinutes(expiredMinutes)} expired on ${day}`, csv }
}

/** None for a single statutory batch, which the pot's own sentences describe. */
export function carriedLotRows(pots: LeavePots, leaveYear: string): CarriedBatchRow[] {
  const lots = pots.carried?.lots ?? []
  // A single extra batch does get a row. With no batches at all, `lots[0]` is undefined, so this
  // returns the empty list as well.
  if (lots.length < 2 && lots[0]?.kind !== 'extra') return []
  return lots.flatMap((batch) => batchRow(batch, leaveYear) ?? [])
}

export function describeCarriedPot({ carried }: LeavePots, leaveYear: string): string | null {
  if (!carried) return null
  // May be negative when a deficit was carried. `formatMinutes` shows the size without a sign, so
  // −300 reads '5h over from 2025'.
  const arrived = carried.inMinutes - carried.cappedMinutes
  const head = `${formatMinutes(arrived)} ${arrived < 0 ? 'over' : 'carried'} from ${previousLeaveYear(leaveYear)}`
  return carried.cappedMinutes > 0
    ? `${head} (${formatMinutes(carried.cappedMinutes)} over the cap didn’t carry)`
    : head
}

/** The next expiry to come, else the last that has passed. */
export function describeCarriedExpiry(pots: LeavePots, leaveYear: string): string | null {
  // Finds one day among the batches that have minutes in `field`, then adds up those that share
  // this day. Position 0 takes the earliest day and −1 the latest, as `expiryDaysOf` sorts them.
  // With batches at risk on 1 April 2026 and 1 January 2027, position 0 tells of April and leaves
  // the other out.
  const sentence = (field: 'atRiskMinutes' | 'expiredMinutes', position: 0 | -1, words: string) => {
    const batches = carriedBatches(pots).filter((batch) => (batch[field] ?? 0) > 0)
    const day = expiryDaysOf(batches).at(position)
    if (!day) return null
    const minutes = sumOf(batches, (batch) => (batch.expiresOn === day ? (batch[field] ?? 0) : 0))
    return `${formatMinutes(minutes)} ${words} ${leaveCarryExpiryLabel(day, leaveYear)}`
  }
  // The passed expiry is told only when no hours at risk have a day to name.
  return sentence('atRiskMinutes', 0, 'of it expires on') ?? sentence('expiredMinutes', -1, 'expired on')
}

export function describeEntitlementSplit(pots: LeavePots | undefined): string | null {
  const split = entitlementSplitOf(pots)
  if (!split) return null
  // Tested first, so an entitlement of zero, where both parts are zero, also reads 'all of it
  // statutory'.
  if (split.extraMinutes === 0) return 'all of it statutory'
  if (split.statutoryMinutes === 0) return 'all of it extra'
  return `of which ${formatMinutes(split.statutoryMinutes)} statutory, ${formatMinutes(split.extraMinutes)} extra`
}

export function describeNotCarried(pots: LeavePots | undefined, leaveYear: string) {
  // Missing pots or a missing amount count as zero, which gives null, so callers need no check of
  // their own before asking.
  const [minutes, year] = [pots?.notCarriedMinutes ?? 0, previousLeaveYear(leaveYear)]
  if (minutes <= 0) return null
  const sentence = `${year}’s ${formatMinutes(minutes)} were not carried over.`
  return { sentence, label: `Left over from ${year} — not carried over`, minutes }
}
