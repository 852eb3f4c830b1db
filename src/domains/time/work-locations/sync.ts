/*
 * Keeps the work location state in a store and sends the person's requests and writes to the
 * gateway. Server frames come in through `handle` and the reducer. The actions only send, so a
 * write shows in the state once a server frame reports it. `settingOf` reads the same store to
 * describe a waiting write, and the hook and context at the end bring state and actions to the
 * components.
 */
import type {
  ClientFrame,
  ServerFrame,
  WorkLimit,
  WorkLocationWrite,
  WorkOfficeWrite,
  WorkPatternEntry,
} from '../../../../shared/frames/index.ts'
import type { GatewayChannel } from '../../../ground/gateway/channel.ts'
import { domainContext, type Send, type Slice, selectorHook, useSlice } from '../../../ground/gateway/slice.ts'
import { createStore } from '../../../ground/state/store.ts'
import { workSetting } from './settings.ts'
import { EMPTY_WORK_LOCATION_STATE, type WorkLocationState, workLocationReducer } from './state.ts'

/**
 * Each write carries a nonce from the caller. The reducer files the `appliedNonce` of marks,
 * offices and usual weeks in the state, where the caller can find its own again. For the policy
 * and the limit this state keeps no such list.
 */
const workLocationRequests = (send: Send) => ({
  requestWorkLocations: (communityId: string, fromDay: string, toDay: string) =>
    send({ type: 'work-locations-req', communityId, fromDay, toDay }),
  requestWorkOffices: (communityId: string) => send({ type: 'work-offices-req', communityId }),
  requestWorkPatterns: (communityId: string) => send({ type: 'work-patterns-req', communityId }),
  setWorkLocation: (communityId: string, write: WorkLocationWrite, nonce: string) =>
    send({ type: 'work-location-set', communityId, nonce, ...write }),
  setWorkOffice: (communityId: string, office: WorkOfficeWrite, nonce: string) =>
    send({ type: 'work-office-set', communityId, nonce, ...office }),
  deleteWorkOffice: (communityId: string, officeId: string, nonce: string) =>
    send({ type: 'work-office-delete', communityId, nonce, officeId }),
  setWorkLocationsEnabled: (communityId: string, enabled: boolean, nonce: string) =>
    send({ type: 'work-locations-policy-set', communityId, nonce, enabled }),
  setWorkPattern: (communityId: string, days: readonly WorkPatternEntry[], nonce: string) =>
    send({ type: 'work-pattern-set', communityId, nonce, days }),
  setWorkLimit: (communityId: string, limit: WorkLimit | null, nonce: string) =>
    send({ type: 'work-limit-set', communityId, nonce, limit }),
})

type WorkLocationOptions = Pick<GatewayChannel, 'send' | 'selfIdRef'>

/**
 * The options come as a function and are read at each call, so a new `send` or user id takes
 * effect without making the store again and losing what it holds.
 */
export function createWorkLocationSync(options: () => WorkLocationOptions) {
  const state = createStore(EMPTY_WORK_LOCATION_STATE)
  return {
    state,
    actions: workLocationRequests((frame) => options().send(frame)),
    handle: (frame: ServerFrame) => state.update((held) => workLocationReducer(held, frame)),
    // Reads the store at the moment of the call, so the result reflects the frames handled up to
    // then, including a sign-in that made the rows stale.
    settingOf: (frame: ClientFrame) => workSetting(state.get(), options().selfIdRef.current ?? '', frame),
    reset: () => state.set(EMPTY_WORK_LOCATION_STATE),
  }
}

type WorkLocationsApi = WorkLocationState & ReturnType<typeof workLocationRequests>

export const useWorkLocationSync = (options: WorkLocationOptions): Slice<WorkLocationsApi> =>
  useSlice(options, createWorkLocationSync)

export const WorkLocationsContext = domainContext<WorkLocationsApi>('useWorkLocationsApi')
export const useWorkLocationsApi = selectorHook(WorkLocationsContext)
