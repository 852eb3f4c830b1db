// What a member's own hours editor reads: their days from this week to the horizon, and the rules of those days.
import { useState } from 'react'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import {
  addCalendarDays,
  calendarDayLabel,
  calendarDaysOf,
  weekdayOfDayKey,
} from '../../../../shared/time/calendar-days.ts'
import { scheduleForDay } from '../../../../shared/time/hours/day-hours.ts'
import { dayRules, rulesForContract } from '../../../../shared/time/hours/rule-sets.ts'
import { calendarDayInZone, deviceTimeZone, zonedDateParts, zoneOrDevice } from '../../../../shared/time/zones.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useChannelPerms } from '../../communities/index.ts'
import { earliestContract } from '../member-days.ts'
import { useTimeReads } from '../reads.ts'
import { useTimeApi } from '../sync.ts'
import { hoursEditWindow, type RulesNow } from './hours-plan.ts'
import { useOwnHours } from './use-own-hours.ts'

/** The days from today on that say whether someone's hours are flexible. */
const FLEX_LOOKAHEAD_DAYS = 14

export function useMyHours({ id: communityId, scheduleHorizonDays }: CommunityRecord, userId: string) {
  const [todayKey] = useState(() => calendarDayInZone(Date.now(), deviceTimeZone()))
  const { firstDay, lastDay } = hoursEditWindow(todayKey, scheduleHorizonDays)
  const { holidays, flexHours } = useConnectionApi((api) => api.features)
  const { timedOut, retry } = useTimeReads([
    { type: 'member-schedule-list-req', communityId, userId },
    { type: 'schedule-deviation-list-req', communityId, userId, fromDay: firstDay, toDay: lastDay },
    { type: 'schedule-request-list-req', communityId, scope: 'mine' },
    holidays && { type: 'holiday-calendars-req', communityId },
    flexHours && { type: 'working-rules-req', communityId },
  ])
  const { schedules = [], range, hours, knownUntil } = useOwnHours(communityId, userId, firstDay)
  const ruleSets = useTimeApi((api) => (flexHours ? api.workingRules[communityId] : undefined))

  function rulesFor(day: string) {
    const contract = scheduleForDay(schedules, day)
    const set = contract && ruleSets && rulesForContract(contract.workingRulesId, ruleSets)
    return set ? dayRules(set, weekdayOfDayKey(day), contract.coreOverrides) : null
  }
  function rulesNow(now = Date.now()): RulesNow {
    const contract = scheduleForDay(schedules, todayKey) ?? earliestContract(schedules)
    const zone = zoneOrDevice(contract?.zone)
    const { hour, minute } = zonedDateParts(now, zone)
    return { today: calendarDayInZone(now, zone), nowMinute: hour * 60 + minute }
  }
  const soon = calendarDaysOf(todayKey, addCalendarDays(todayKey, FLEX_LOOKAHEAD_DAYS - 1))

  return {
    todayKey,
    firstDay,
    lastDay,
    myDeviations: range,
    deviationMap: hours.deviations,
    mine: useTimeApi((api) => api.scheduleRequests[communityId]?.mine),
    hoursReady: knownUntil >= lastDay && (ruleSets !== undefined || !flexHours),
    loadTimedOut: timedOut,
    retryLoad: retry,
    hasSchedule: schedules.length > 0,
    hasFlexDays: [...soon, ...hours.deviations.keys()].some((day) => day >= todayKey && rulesFor(day)?.flex),
    canManageOwnSchedule: useChannelPerms(communityId).canManageOwnSchedule,
    effectiveFor: hours.blocksOn,
    standardFor: hours.standardOn,
    labelFor: (day: string) => calendarDayLabel(day, todayKey),
    isTimeOff: (day: string) => range?.deviations.find(({ dayKey }) => dayKey === day)?.source === 'leave',
    rulesFor,
    rulesNow,
  }
}

export type MyHours = ReturnType<typeof useMyHours>
