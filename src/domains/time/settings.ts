// What the gateway asks about planned hours and follow-up steps that waited for a connection.
import type { ClientFrame, ClientFrameOf } from '../../../shared/frames/index.ts'
import { calendarDayLabel, rangeContaining } from '../../../shared/time/calendar-days.ts'
import { sortDayBlocks } from '../../../shared/time/hours/blocks.ts'
import type { Setting } from '../../ground/gateway/revision.ts'
import { readStatus, type TimeRead } from './freshness.ts'
import type { TimeState } from './state.ts'

type HoursFrame = ClientFrameOf<'schedule-deviation-set'>
type StepFrame = ClientFrameOf<'sick-step-set'>

/** Each day is decided for itself; null stands for the contract's hours. */
function hoursSetting(state: TimeState, { communityId, userId, changes }: HoursFrame): Setting {
  // Day keys sort as text in calendar order, so the first and last bound the read: changes for
  // 2026-03-05 and 2026-03-02 read from the 2nd to the 5th.
  const days = changes.map(({ dayKey }) => dayKey).toSorted()
  const [fromDay = '', toDay = ''] = [days[0], days.at(-1)]
  const read: TimeRead = { type: 'schedule-deviation-list-req', communityId, userId, fromDay, toDay }
  const ranges = state.scheduleDeviations[communityId]?.[userId]
  // Blocks are sorted here and in `sets` alike, so that the same hours in another order don't look
  // like a change.
  const hoursOn = (day: string) => {
    const row = rangeContaining(ranges, day)?.deviations.find(({ dayKey }) => dayKey === day)
    return row ? sortDayBlocks(row.blocks) : null
  }
  // 'missing' leaves `held` undefined, which is not the same as a day held as `null`. A stale
  // answer still fills `held`, but with `isFresh` false.
  const status = readStatus(state, read)
  return {
    key: `hours ${communityId} ${userId}`,
    sets: Object.fromEntries(changes.map(({ dayKey, blocks }) => [dayKey, blocks && sortDayBlocks(blocks)])),
    held: status === 'missing' ? undefined : Object.fromEntries(days.map((day) => [day, hoursOn(day)])),
    isFresh: status === 'fresh',
    reads: [read],
    labelOf: (day) => `Hours on ${calendarDayLabel(day)}`,
  }
}

function stepSetting(state: TimeState, { communityId, reportId, week, done }: StepFrame): Setting {
  const read: TimeRead = { type: 'sick-reports-req', communityId, scope: 'open' }
  const reports = state.sickReports[communityId]?.open
  // Yields three cases for `held`: `undefined` while the open list isn't held, `null` when the
  // list lacks the report or the step, and otherwise the step's own `done`.
  const step = reports?.find(({ id }) => id === reportId)?.steps?.find((each) => each.week === week)
  return {
    key: `step ${reportId} ${week}`,
    sets: { done },
    held: reports && (step ? { done: step.done } : null),
    isFresh: readStatus(state, read) === 'fresh',
    reads: [read],
    labelOf: () => 'Follow-up step',
  }
}

/**
 * Only these two frames are compared with held state; any other type gives `undefined`.
 */
export function timeSetting(state: TimeState, frame: ClientFrame): Setting | undefined {
  if (frame.type === 'schedule-deviation-set') return hoursSetting(state, frame)
  if (frame.type === 'sick-step-set') return stepSetting(state, frame)
  return undefined
}
