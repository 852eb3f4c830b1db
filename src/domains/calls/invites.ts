// The gateway's side of calling: the ring, the history, friends' running calls and their wishes to be called back.
// What follows from a frame for the call itself is decided by the session.
import { type Clock, systemClock } from '../../../shared/clock.ts'
import { RING_TIMEOUT_MS } from '../../../shared/frames/calls.ts'
import type {
  CallbackRequest,
  CallEvent,
  CallerCard,
  CallKind,
  CallLogEntry,
  ClientFrameOf,
  ServerFrame,
  ServerFrameOf,
} from '../../../shared/frames/index.ts'
import { isNewestPage } from '../../ground/chat/history.ts'
import { pruneWhere } from '../../ground/chat/prune.ts'
import { domainContext, type Send, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { type ByKey, patched, withKey, without } from '../../ground/state/records.ts'
import { startAge } from '../../ground/state/sleep.ts'
import { createStore } from '../../ground/state/store.ts'
import { type RingEnding, ringCallLog } from './call-log.ts'
import { createQuietCallers } from './quiet-callers.ts'

export type { CallKind }

export interface IncomingRing {
  roomId: string
  from: CallerCard
  kind: CallKind
  callTag?: string
}

export interface CallEvents {
  onCallDeclined(byUserId: string, roomId: string): void
  onCallReach(toUserId: string, roomId: string, reach: string): void
  onCallNoAnswer(toUserId: string, roomId: string): void
  onCallCancelled(fromUserId: string, roomId: string, kind: CallKind): void
  onCallPromoted(roomId: string, groupId: string): void
  onCallbackRequested(fromUserId: string): void
  onCallbackSent(toUserId: string): void
}

/** A running call between two friends. */
interface DmCallState {
  roomId: string
  participantIds: readonly string[]
}

interface Calls {
  incomingCall: IncomingRing | null
  /** Both by friend. The events are oldest first. */
  callEvents: ByKey<readonly CallEvent[]>
  dmCalls: ByKey<DmCallState>
  callbackRequests: readonly CallbackRequest[]
}

export type CallsApi = Calls & ReturnType<typeof createCallInvites>['actions']

interface CallInviteOptions extends Partial<CallEvents> {
  send: Send
  selfIdRef: { readonly current: string | null }
}

const NO_CALLS: Calls = { incomingCall: null, callEvents: {}, dmCalls: {}, callbackRequests: [] }

/** A ring from the same caller or for the same room replaces the current one. */
const secondRingToRefuse = (current: IncomingRing | null, incoming: IncomingRing) =>
  current && current.from.userId !== incoming.from.userId && current.roomId !== incoming.roomId ? incoming : null

function withEvents(calls: Calls, friendId: string, events: readonly CallEvent[]): Calls {
  if (events.length === 0) return calls
  const byId = new Map([...(calls.callEvents[friendId] ?? []), ...events].map((event) => [event.id, event]))
  const sorted = [...byId.values()].sort((a, b) => a.ts - b.ts)
  return { ...calls, callEvents: withKey(calls.callEvents, friendId, sorted) }
}

function onlyOf(calls: Calls, keep: (userId: string) => boolean): Calls {
  const requests = calls.callbackRequests.filter(({ fromUserId }) => keep(fromUserId))
  return patched(calls, {
    callEvents: pruneWhere(calls.callEvents, keep),
    dmCalls: pruneWhere(calls.dmCalls, keep),
    callbackRequests: requests.length === calls.callbackRequests.length ? calls.callbackRequests : requests,
  })
}

function afterFrame(calls: Calls, frame: ServerFrame, selfId: string | null): Calls {
  switch (frame.type) {
    case 'auth-ok':
      return { ...calls, dmCalls: {} }
    case 'call-taken':
      return calls.incomingCall?.roomId === frame.roomId ? { ...calls, incomingCall: null } : calls
    case 'dm-call-state': {
      const { withUserId, roomId, participantIds } = frame
      if (participantIds.length === 0) return patched(calls, { dmCalls: without(calls.dmCalls, withUserId) })
      return { ...calls, dmCalls: withKey(calls.dmCalls, withUserId, { roomId, participantIds }) }
    }
    case 'call-event': {
      const { event } = frame
      const friendId = event.callerId === selfId ? event.calleeId : event.callerId
      const held = calls.callEvents[friendId]?.find(({ id }) => id === event.id)
      return held && patched(held, event) === held ? calls : withEvents(calls, friendId, [event])
    }
    case 'dm-history':
      return withEvents(calls, frame.withUserId, frame.callEvents ?? [])
    case 'callback-requests':
      return { ...calls, callbackRequests: frame.requests }
    case 'friend-list': {
      const friendIds = new Set(frame.friends.map(({ userId }) => userId))
      return onlyOf(calls, (userId) => friendIds.has(userId))
    }
    default:
      return calls
  }
}

export function createCallInvites(options: () => CallInviteOptions, clock: Clock) {
  const state = createStore(NO_CALLS)
  const change = (changes: Partial<Calls>) => state.update((calls) => patched(calls, changes))
  const send = (frame: Parameters<Send>[0]) => void options().send(frame)
  /** Announced again after every reconnect. */
  let myDmCall: { withUserId: string; roomId: string } | null = null
  /** By friend. The server hasn't said whom they reach, so they may be lost, and are sent again after a reconnect. */
  const unconfirmedRings = new Map<string, { ring: ClientFrameOf<'call-invite'>; age(): number }>()
  const quietCallers = createQuietCallers(clock)
  /** By friend: who waits for the history of calls to tell whether one was taken. */
  const askedAbout = new Map<string, { since: number; tell(wasTaken: boolean): void }>()
  const askAbout = (withUserId: string) => send({ type: 'dm-history-req', withUserId })

  const actions = {
    clearIncomingCall: () => change({ incomingCall: null }),
    inviteToCall(toUserId: string, roomId: string, kind: CallKind = 'voice') {
      const ring = { type: 'call-invite', toUserId, roomId, kind } as const
      unconfirmedRings.set(toUserId, { ring, age: startAge(clock) })
      quietCallers.forgive(toUserId)
      send(ring)
    },
    cancelCall(toUserId: string, roomId: string) {
      unconfirmedRings.delete(toUserId)
      send({ type: 'call-cancel', toUserId, roomId })
    },
    /** Whether another device has answered or declined since then, by the server's clock. Waits for a connection. */
    wasTaken(userId: string, since: number): Promise<boolean> {
      askAbout(userId)
      return new Promise((tell) => askedAbout.set(userId, { since, tell }))
    },
    declineCall(toUserId: string, roomId: string, why: RingEnding) {
      if (why === 'declined') quietCallers.refused(toUserId)
      send({ type: 'call-decline', toUserId, roomId, busy: why === 'busy' || why === 'quiet' || undefined })
    },
    promoteCall: (roomId: string) => send({ type: 'call-promote', roomId }),
    sendCallLog: (entry: CallLogEntry) => send({ type: 'call-log', ...entry }),
    sendDmCallJoin(withUserId: string, roomId: string) {
      myDmCall = { withUserId, roomId }
      send({ type: 'dm-call-join', ...myDmCall })
    },
    sendDmCallLeave(withUserId: string) {
      if (myDmCall?.withUserId === withUserId) myDmCall = null
      send({ type: 'dm-call-leave', withUserId })
    },
    requestCallback(toUserId: string) {
      quietCallers.forgive(toUserId)
      send({ type: 'callback-request', toUserId })
    },
    dismissCallback(fromUserId: string) {
      change({ callbackRequests: state.get().callbackRequests.filter((each) => each.fromUserId !== fromUserId) })
      send({ type: 'callback-dismiss', fromUserId })
    },
  }

  function ringIn(ring: IncomingRing) {
    const isQuiet = quietCallers.isQuiet(ring.from.userId)
    if (!isQuiet && !secondRingToRefuse(state.get().incomingCall, ring)) return change({ incomingCall: ring })
    const why = isQuiet ? 'quiet' : 'busy'
    actions.declineCall(ring.from.userId, ring.roomId, why)
    actions.sendCallLog(ringCallLog(ring, why))
  }

  function ringAgain() {
    for (const [userId, { ring, age }] of unconfirmedRings) {
      if (age() < RING_TIMEOUT_MS) send(ring)
      else unconfirmedRings.delete(userId)
    }
  }

  function tellIfTaken(page: ServerFrameOf<'dm-history'>) {
    const { withUserId, callEvents = [] } = page
    const asked = askedAbout.get(withUserId)
    if (!asked || page.secret || !isNewestPage(page)) return
    askedAbout.delete(withUserId)
    const runs = state.get().dmCalls[withUserId]?.participantIds.includes(options().selfIdRef.current ?? '')
    asked.tell(runs || callEvents.some(({ outcome, ts }) => outcome !== 'missed' && ts >= asked.since))
  }

  function ringWithdrawn(fromUserId: string, roomId: string) {
    const ring = state.get().incomingCall
    if (ring?.roomId !== roomId || ring.from.userId !== fromUserId) return
    actions.clearIncomingCall()
    options().onCallCancelled?.(fromUserId, roomId, ring.kind)
  }

  /** Whoever talks or writes to a friend, on any device, wants to hear from them again: "Call me now". */
  function forgiveIfSought(frame: ServerFrameOf<'dm' | 'dm-call-state'>, selfId: string | null) {
    if (frame.type === 'dm-call-state') {
      if (frame.participantIds.some((id) => id === selfId)) quietCallers.forgive(frame.withUserId)
      return
    }
    const { fromUserId, toUserId } = frame.message
    if (fromUserId === selfId && toUserId) quietCallers.forgive(toUserId)
  }

  function handle(frame: ServerFrame) {
    const tell = options()
    state.update((calls) => afterFrame(calls, frame, tell.selfIdRef.current))
    switch (frame.type) {
      case 'dm':
      case 'dm-call-state':
        return forgiveIfSought(frame, tell.selfIdRef.current)
      case 'auth-ok':
        if (myDmCall) send({ type: 'dm-call-join', ...myDmCall })
        for (const userId of askedAbout.keys()) askAbout(userId)
        return ringAgain()
      case 'dm-history':
        return tellIfTaken(frame)
      case 'call-invite-in':
        return ringIn({ from: frame.from, roomId: frame.roomId, kind: frame.kind, callTag: frame.callTag })
      case 'call-cancelled':
        return ringWithdrawn(frame.fromUserId, frame.roomId)
      case 'call-declined':
        return tell.onCallDeclined?.(frame.byUserId, frame.roomId)
      case 'call-invite-reach':
        unconfirmedRings.delete(frame.toUserId)
        return tell.onCallReach?.(frame.toUserId, frame.roomId, frame.reach)
      case 'call-no-answer':
        return tell.onCallNoAnswer?.(frame.toUserId, frame.roomId)
      case 'call-promoted':
        return tell.onCallPromoted?.(frame.roomId, frame.groupId)
      case 'callback-request-sent':
        return tell.onCallbackSent?.(frame.toUserId)
      case 'callback-requests':
        for (const { fromUserId } of frame.requests) {
          if (frame.fresh?.includes(fromUserId)) tell.onCallbackRequested?.(fromUserId)
        }
    }
  }

  function reset() {
    myDmCall = null
    unconfirmedRings.clear()
    quietCallers.reset()
    askedAbout.clear()
    state.set(NO_CALLS)
  }

  return { state, actions, handle, reset }
}

export const useCallInvites = (options: CallInviteOptions): Slice<CallsApi> =>
  useSlice(options, (latest) => createCallInvites(latest, systemClock))

export const CallsContext = domainContext<CallsApi>('useCallsApi')
export const useCallsApi = selectorHook(CallsContext)
