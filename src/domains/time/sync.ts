// Holds the companies' leave, sick and working-time records. What they mean is for the rules and the screens.
import { type Clock, systemClock } from '../../../shared/clock.ts'
import type { ClientFrame, ServerFrame, TimeNotice, TimeNoticeNames } from '../../../shared/frames/index.ts'
import { domainContext, type Send, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { patched, withKey } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import type { Roster } from '../communities/index.ts'
import { withAbsenceUpdate } from './absences.ts'
import { withAnswer } from './answers.ts'
import { createAskGuard } from './ask-guard.ts'
import { withoutMembers } from './departures.ts'
import { isTimeAnswer, readKey, type TimeRead } from './freshness.ts'
import { changeHeld, onlyCommunities } from './maps.ts'
import { timeNoticeNamesOf } from './notices.ts'
import { createPreviews } from './previews.ts'
import { isDone } from './repeats.ts'
import { timeRequests } from './requests.ts'
import { timeSetting } from './settings.ts'
import { NO_TIME_RECORDS, type TimeState } from './state.ts'

export interface TimeEvents {
  onTimeNotice?(notice: TimeNotice, names: TimeNoticeNames): void
}

interface TimeSyncOptions extends TimeEvents {
  send: Send
  /**
   * `use` may get no roster, so whoever names people from it must cope with `undefined`.
   */
  withRoster(communityId: string, use: (roster: Roster | undefined) => void): void
  clock?: Clock
}

/**
 * Answers to reads go first and are stamped with `now`. A frame that changes nothing returns the
 * same state object.
 */
function timeReducer(state: TimeState, frame: ServerFrame, now: number): TimeState {
  if (isTimeAnswer(frame)) return withAnswer(state, frame, now)
  switch (frame.type) {
    case 'leave-payroll':
      return { ...state, leavePayrolls: withKey(state.leavePayrolls, frame.communityId, { ...frame, receivedAt: now }) }
    case 'team-absence-update':
      return patched(state, {
        teamAbsences: changeHeld(state.teamAbsences, frame.communityId, (held) => withAbsenceUpdate(held, frame)),
      })
    case 'community-list':
      // The list is complete: records of a community that isn't in it are dropped.
      return onlyCommunities(state, (communityId) => frame.communities.some(({ id }) => id === communityId))
    case 'community-removed':
      return onlyCommunities(state, (id) => id !== frame.communityId)
    case 'community-member-delta':
      return frame.removedIds?.length ? withoutMembers(state, frame.communityId, frame.removedIds) : state
    case 'auth-ok':
      // Held records stay on the screen, but the new count lets them be told from answers of this
      // connection.
      return { ...state, connection: state.connection + 1 }
    default:
      return state
  }
}

/**
 * `options` is called again for each send and notice, so the latest callbacks are used. The clock
 * is taken once, at the start.
 */
export function createTimeSync(options: () => TimeSyncOptions) {
  const { clock = systemClock } = options()
  const state = createStore<TimeState>({ ...NO_TIME_RECORDS, connection: 0 })
  const send: Send = (frame) => options().send(frame)
  const previews = createPreviews()
  const asks = createAskGuard(clock)
  // The connection is part of the key, so a read that was on its way when the line dropped doesn't
  // block the same read after `auth-ok`.
  const askKey = (frame: Parameters<typeof readKey>[0]) => `${state.get().connection}|${readKey(frame)}`

  /** Sends nothing while the same read is on its way, unless `again`. */
  function askTime({ need: _need, ...read }: TimeRead, again = false) {
    // Without this, `askOnce` would hold the repeat back as already asked.
    if (again) asks.forget(askKey(read))
    asks.askOnce(askKey(read), () => send(read))
  }

  function handle(frame: ServerFrame) {
    // The answer ends the wait for its read, so a later ask for the same thing is sent again.
    if (isTimeAnswer(frame)) asks.forget(askKey(frame))
    switch (frame.type) {
      case 'member-schedule-impact':
      case 'holiday-template-preview':
      case 'holiday-impact':
        // Previews go straight to whoever claimed their nonce and leave the store as it is.
        return previews.hand(frame)
      case 'time-notice':
        // A notice is an event and isn't stored. Its names are looked up first, so that the
        // listener gets both together.
        return options().withRoster(frame.communityId, (roster) =>
          options().onTimeNotice?.(frame, timeNoticeNamesOf(frame, roster)),
        )
      default:
        return state.update((held) => timeReducer(held, frame, clock.now()))
    }
  }

  return {
    state,
    handle,
    actions: { ...timeRequests(send), askTime, claimPreview: previews.claim },
    // Reads the state at the moment of the call, so it must be called again after a change.
    settingOf: (frame: ClientFrame) => timeSetting(state.get(), frame),
    isDone,
    // The count goes on rather than back to 0. Otherwise a later connection could repeat an old
    // ask key and find its read held back.
    reset: () => state.update(({ connection }) => ({ ...NO_TIME_RECORDS, connection: connection + 1 })),
  }
}

type TimeApi = TimeState & ReturnType<typeof createTimeSync>['actions']

export const useTimeSync = (options: TimeSyncOptions): Slice<TimeApi> => useSlice(options, createTimeSync)

export const TimeContext = domainContext<TimeApi>('useTimeApi')
export const useTimeApi = selectorHook(TimeContext)
