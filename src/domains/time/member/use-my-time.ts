// The signed-in member's own time in one company: their balance, requests and hours. It only reads.
import { useMemo, useState } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import type { CommunityRecord, ScheduleRecord } from '../../../../shared/frames/index.ts'
import type { TimeSubject } from '../../../../shared/time/abilities.ts'
import { addCalendarDays } from '../../../../shared/time/calendar-days.ts'
import { scheduleForDay } from '../../../../shared/time/hours/day-hours.ts'
import { describeLeaveBalance } from '../../../../shared/time/leave/balance.ts'
import { pendingLeaveMinutes } from '../../../../shared/time/leave/pricing.ts'
import { isLeaveYear, leaveWindow, leaveYearOfDay } from '../../../../shared/time/leave/window.ts'
import { MAX_DEVIATION_RANGE_DAYS, SCHEDULE_HORIZON_DEFAULT_DAYS } from '../../../../shared/time/limits.ts'
import { describeSickBalance } from '../../../../shared/time/sick.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useSameRecord, useStable } from '../../../ground/state/latest.ts'
import { useLoadTimeout } from '../../../ground/state/load-timeout.ts'
import { useCommunitiesApi } from '../../communities/index.ts'
import { useNameOf, useTimeActor } from '../actor.ts'
import { readStatus, type TimeRead } from '../freshness.ts'
import { earliestContract, subjectToday } from '../member-days.ts'
import { useTimeReads } from '../reads.ts'
import { useTimeApi } from '../sync.ts'
import { ownLeaveDaysOf } from './own-days.ts'
import { useOwnHours } from './use-own-hours.ts'

/**
 * A flag counts as on only when it is exactly `true`, so one that is missing turns its part off.
 */
const useFeatures = () =>
  useConnectionApi(({ features }) => ({
    holidaysOn: features.holidays === true,
    flexOn: features.flexHours === true,
    carryOn: features.leaveCarry === true,
    spansOn: features.leaveSpans === true,
    cancelOn: features.leaveCancel === true,
  }))

/** Today follows the contract's zone, and stays the day on which the model was made. */
function useContractDays({ id, scheduleHorizonDays = SCHEDULE_HORIZON_DEFAULT_DAYS }: CommunityRecord, selfId: string) {
  // `Date.now` is passed uncalled, so React runs it on the first render only. A call here on every
  // render would hand the memo below a new time each time and defeat it.
  const [createdAt] = useState(Date.now)
  const schedules = useTimeApi((api) => api.memberSchedules[id]?.[selfId])
  return useMemo(() => {
    const { todayKey } = subjectToday(schedules, createdAt)
    const window = leaveWindow(todayKey, scheduleHorizonDays)
    // `pricingTo` counts today as a day of the range, hence the limit less one: today plus
    // `MAX_DEVIATION_RANGE_DAYS - 1` days makes a range of exactly the limit, which one read may
    // still ask for. A shorter horizon wins.
    return {
      schedules,
      todayKey,
      window,
      pricingTo: addCalendarDays(todayKey, Math.min(scheduleHorizonDays, MAX_DEVIATION_RANGE_DAYS - 1)),
      /** Absent while the contracts aren't held, null when there are none. */
      scheduleFrom: schedules && (earliestContract(schedules)?.effectiveFrom ?? null),
      scheduleToday: scheduleForDay(schedules ?? [], todayKey) ?? undefined,
    }
  }, [schedules, createdAt, scheduleHorizonDays])
}

/**
 * Derived from the hook, so a field added there reaches `useMyReads` without a second declaration.
 */
type ContractDays = ReturnType<typeof useContractDays>

/**
 * Asks for what the page needs, in two groups. Only the first decides whether the page counts as
 * loaded, timed out or stale; the second may fail without holding the page back.
 */
function useMyReads(community: CommunityRecord, userId: string, leaveYear: string, days: ContractDays) {
  const { holidaysOn, flexOn } = useFeatures()
  const { todayKey, window, pricingTo } = days
  const [communityId, isCompany] = [community.id, isCompanyCommunity(community.kind)]
  const deviations = { type: 'schedule-deviation-list-req', communityId, userId } as const
  const ownList = { type: 'leave-request-list-req', communityId, scope: 'mine' } as const
  // Outside a company the list is empty rather than the hook skipped, because React needs the same
  // hooks on every render. A read whose feature is off stays in the list as `false`.
  const inCompany = (...reads: (TimeRead | false)[]) => (isCompany ? reads : [])

  // The balance is asked only for a year that passes `isLeaveYear`. The two deviation reads meet
  // without gap or overlap: with today at 2026-03-20, the first ends on 2026-03-19 and the second
  // starts on 2026-03-20.
  const needed = useTimeReads(
    inCompany(
      { type: 'leave-types-req', communityId },
      holidaysOn && { type: 'holiday-calendars-req', communityId },
      isLeaveYear(leaveYear) && { type: 'leave-balance-req', communityId, userId, leaveYear },
      ownList,
      { type: 'member-schedule-list-req', communityId, userId },
      // The window is longer than one read may be. The two answers touch, and are held as one range.
      { ...deviations, fromDay: window.earliestDay, toDay: addCalendarDays(todayKey, -1) },
      { ...deviations, fromDay: todayKey, toDay: pricingTo },
    ),
  )
  const others = useTimeReads(
    inCompany(flexOn && { type: 'working-rules-req', communityId }, {
      type: 'schedule-request-list-req',
      communityId,
      scope: 'mine',
    }),
  )
  // A failure is told in one of two ways, split by `needed.held`. With nothing held, the chosen
  // year goes to the load timeout; with answers held, they stay in use and `staleAfterRetries` is
  // true instead.
  return {
    isCompany,
    loaded: needed.held,
    loadTimedOut: useLoadTimeout(needed.failed && !needed.held ? leaveYear : null),
    staleAfterRetries: needed.failed && needed.held,
    requestsReady: useTimeApi((api) => readStatus(api, ownList) === 'fresh'),
    retry: useStable(() => {
      needed.retry()
      others.retry()
    }),
  }
}

/**
 * The lookup holds archived types too, since an old request may still point to one. `liveTypes`
 * leaves them out, and is an empty list while the types aren't held.
 */
function useLeaveTypes(communityId: string) {
  const types = useTimeApi((api) => api.leaveTypes[communityId])
  return useMemo(() => {
    const byId = new Map(types?.map((type) => [type.id, type]))
    return {
      types,
      liveTypes: types?.filter(({ archivedAt }) => archivedAt === undefined) ?? [],
      // An unknown type gets a general name, but its `typeDeducts` stays undefined, which differs
      // from a plain `false`.
      typeName: (typeId: string) => byId.get(typeId)?.name ?? 'Leave',
      typeDeducts: (typeId: string) => byId.get(typeId)?.deductsFromBalance,
    }
  }, [types])
}

/**
 * Each sentence stays undefined until the balance of this year is held. The label depends on the
 * year shown: with today in 2026, the year 2026 gives "Sick this year" and 2025 gives "Sick in
 * 2025".
 */
function useBalance(
  communityId: string,
  selfId: string,
  year: string,
  todayKey: string,
  contract: ScheduleRecord | null,
) {
  const balance = useTimeApi((api) => api.leaveBalances[communityId]?.[selfId]?.[year])
  return useMemo(() => {
    const sickLabel = year === leaveYearOfDay(todayKey) ? 'Sick this year' : `Sick in ${year}`
    return {
      balance,
      pots: balance?.pots,
      balanceSentence: balance && describeLeaveBalance(balance, contract),
      sickSentence: balance?.sick && describeSickBalance(balance.sick, contract, sickLabel),
    }
  }, [balance, year, todayKey, contract])
}

/**
 * The default turns an absent `scheduleFrom` into null, so from here on contracts that aren't held
 * yet and a member without contracts look the same.
 */
function useMyPlace(community: CommunityRecord, selfId: string, scheduleFrom: string | null = null) {
  const { actor } = useTimeActor(community, selfId)
  const self = useMemo((): TimeSubject => ({ ...actor, scheduleFrom }), [actor, scheduleFrom])
  const above = useCommunitiesApi(({ communityRosters: { [community.id]: roster } }) => ({
    managerId: roster?.[selfId]?.position?.managerId ?? null,
    ownerName: roster?.[community.ownerId]?.displayName ?? null,
  }))
  return { actor, self, ...above, nameOf: useNameOf(community.id) }
}

/**
 * Joins the hooks above into one record. The order matters: the contract days come first, as the
 * window picks the held hours, `pricingTo` decides whether leave can be priced, and today's
 * contract words the balance.
 */
export function useMyTime(community: CommunityRecord, selfId: string) {
  const communityId = community.id
  const [year, setYear] = useState(() => String(new Date().getFullYear()))
  const { carryOn, spansOn, cancelOn } = useFeatures()
  const days = useContractDays(community, selfId)
  const types = useLeaveTypes(communityId)
  const mine = useTimeApi((api) => api.leaveRequests[communityId]?.mine)

  const { hours, knownUntil } = useOwnHours(communityId, selfId, days.window.earliestDay)
  // Day keys are year-month-day text, so comparing them as text compares the dates. It is all or
  // nothing: if `pricingTo` is 2027-02-01 and the hours are known until 2026-03-19, nothing is
  // priced; once they reach 2027-02-01, pricing runs up to that day.
  const pricedTo = knownUntil >= days.pricingTo ? days.pricingTo : null
  const leaveDays = useMemo(() => ownLeaveDaysOf(hours, mine, pricedTo), [hours, mine, pricedTo])

  // Several hooks run inside this literal, so none of its entries may be put behind a condition.
  // `pendingCount` is 0 both when nothing waits and while the list isn't held; `requestsReady`
  // tells whether the list is fresh.
  return useSameRecord({
    communityId,
    year,
    setYear,
    carryOn,
    spansOn,
    cancelOn,
    carryPolicy: community.leaveCarry,
    ...days,
    ...types,
    ...leaveDays,
    ...useMyReads(community, selfId, year, days),
    ...useBalance(communityId, selfId, year, days.todayKey, days.scheduleToday ?? null),
    ...useMyPlace(community, selfId, days.scheduleFrom),
    mine,
    hoursMine: useTimeApi((api) => api.scheduleRequests[communityId]?.mine),
    pendingMinutes: pendingLeaveMinutes(mine, types.typeDeducts),
    pendingCount: mine?.filter(({ state }) => state === 'pending').length ?? 0,
    pricingReady: pricedTo !== null,
    holidayOf: hours.holidayOf,
  })
}

export type MyTime = ReturnType<typeof useMyTime>
