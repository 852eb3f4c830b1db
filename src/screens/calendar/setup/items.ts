// What a company still lacks before its members can ask for time off.
import type { LeaveCarryPolicy, LeaveSetupRow } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import {
  describeLeaveCarryExpiry,
  describeLeaveCarryExtraExpiry,
  expiryMonthsOf,
  extraExpiryMonthsOf,
} from '../../../../shared/time/leave/carry-policy.ts'

/**
 * Each entry gives the tab and the jump name that go with a checklist row. The keys double as the
 * key type of SetupItem, so a new entry also needs one in the table inside countableItems, or the
 * lookup there no longer type-checks.
 */
export const SETUP_TARGETS = {
  types: { tab: 'leave', jump: 'community.leaveTypes' },
  contracts: { tab: 'org', jump: 'community.orgChart' },
  entitlements: { tab: 'leave', jump: 'community.leaveEntitlements' },
  holidays: { tab: 'holidays', jump: 'community.holidayCalendars' },
  yearEnd: { tab: 'leave', jump: 'community.leaveCarry' },
  horizon: { tab: 'leave', jump: 'community.planAhead' },
}

export interface SetupItem {
  key: keyof typeof SETUP_TARGETS
  label: string
  /** Absent while it isn't known. */
  done?: boolean
}

/** A count or list that is absent isn't known. */
export interface SetupFacts {
  typeCount?: number
  members?: readonly LeaveSetupRow[]
  leaveYear: string
  horizonDays: number
  holidaysOn: boolean
  calendarCount?: number
  /** Only where the server offers carry-over. */
  carry?: LeaveCarryPolicy
}

function yearEndLabel(policy: LeaveCarryPolicy): string {
  if (!policy.enabled) return 'Leftover hours don’t carry over'
  const extra = extraExpiryMonthsOf(policy)
  const label = `Leftover hours carry over · ${describeLeaveCarryExpiry(expiryMonthsOf(policy))}`
  return extra === null ? label : `${label} · extra hours ${describeLeaveCarryExtraExpiry(extra)}`
}

/**
 * An undefined count gives a label without done, so the row reads as unknown rather than open.
 * Zero gives the invitation to add something with done false, and 2 gives plural(2, unit) with
 * done true.
 */
function counted(count: number | undefined, unknown: string, none: string, unit: string) {
  return count === undefined ? { label: unknown } : { label: count > 0 ? plural(count, unit) : none, done: count > 0 }
}

function everyone({ members }: SetupFacts, has: (member: LeaveSetupRow) => boolean, unknown: string, what: string) {
  if (!members) return { label: unknown }
  const count = members.filter(has).length
  // With 4 matches among 5 members the row is open. An empty list compares 0 with 0 and so counts
  // as done.
  return { label: `${count} of ${members.length} have ${what}`, done: count === members.length }
}

/** The rows for someone who manages leave. Nobody else has a row that counts. */
export function setupItems(facts: SetupFacts): SetupItem[] {
  const { carry } = facts
  const leave = `leave for ${facts.leaveYear}`
  const items: (SetupItem | false | undefined)[] = [
    { key: 'types', ...counted(facts.typeCount, 'Leave types', 'Add the kinds of leave you give', 'leave type') },
    { key: 'contracts', ...everyone(facts, (row) => row.hasContract, 'Everyone’s working hours', 'a contract') },
    { key: 'entitlements', ...everyone(facts, (row) => row.entitlementMinutes !== null, `Everyone’s ${leave}`, leave) },
    facts.holidaysOn && {
      key: 'holidays',
      ...counted(facts.calendarCount, 'Public holidays', 'Add your public holidays', 'holiday calendar'),
    },
    carry && { key: 'yearEnd', label: yearEndLabel(carry), done: true },
    { key: 'horizon', label: `People can plan ${facts.horizonDays} days ahead`, done: true },
  ]
  // A row that doesn't apply is false or undefined by now. It turns into an empty array, which
  // flatMap flattens away, while a real item passes through as it is.
  return items.flatMap((item) => item || [])
}

/** Public holidays alone never keep the checklist up. */
export function countableItems(items: readonly SetupItem[], listReadable: boolean): SetupItem[] {
  const counts = { types: true, contracts: listReadable, entitlements: listReadable, yearEnd: true, horizon: false }
  const rows = items.filter(({ key, done }) => (key === 'holidays' ? done !== undefined : counts[key]))
  const others = rows.filter(({ key }) => key !== 'holidays')
  // An unknown row has done undefined, which fails the test like an open one, so the holidays row
  // stays beside it. When only holidays are open, they are dropped and just the finished rows come
  // back.
  return others.every(({ done }) => done) ? others : rows
}
