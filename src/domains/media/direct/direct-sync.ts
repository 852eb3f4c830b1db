// The gateway's slice for attachments that go from device to device. Cards follow an item through `onDirect`.
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { MediaDirectState, ServerFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { type Send, type Slice, useSlice } from '../../../ground/gateway/slice.ts'
import { constant } from '../../../ground/state/source.ts'
import { onFirstUse } from '../sync/on-first-use.ts'
import type { DirectHost } from './host.ts'
import type { DirectFacts, DirectSessions } from './sessions.ts'
import { createViews } from './views.ts'
import { createWatches } from './watches.ts'

/**
 * No transfer can follow these, so sessions are closed and kept bytes discarded.
 */
const OVER_STATES: readonly MediaDirectState[] = ['deleted', 'not-allowed', 'unservable']

export function createDirectSync(options: () => { send: Send }, clock: Clock = systemClock) {
  // Looks up `options` for each frame, so a replaced `send` takes effect at once.
  const send: Send = (frame) => options().send(frame)
  // Shared with `DirectSessions`, so it is changed in place and never replaced.
  const facts: DirectFacts = { host: null, autoAccept: null, connectedAt: null, unsent: new Set() }
  const views = createViews(clock)
  const watches = createWatches(send, clock)
  // Lets the synchronous handlers look at sessions without loading their code. While it is
  // undefined, none can be running.
  let loadedSessions: DirectSessions | undefined
  let stopFollowingPartials = () => {}
  const sessions = onFirstUse(async () => {
    loadedSessions = new (await import('./sessions.ts')).DirectSessions(facts, views, send, clock)
    return loadedSessions
  })

  // Closes first, so that no running receive goes on writing what is then discarded.
  function giveUp(mediaId: string) {
    loadedSessions?.closeItem(mediaId)
    facts.host?.discardPartial(mediaId)
  }

  function onState({ mediaId, state, delivery }: ServerFrameOf<'media-direct-state'>) {
    const isOver = OVER_STATES.includes(state)
    if (isOver) giveUp(mediaId)
    // Read after `giveUp`, so that sessions it has just closed don't count as running.
    const isRunning = loadedSessions?.isRunning(mediaId) === true
    // `every` is true for an empty list, hence the check of the length.
    const allHaveIt = Boolean(delivery?.length) && delivery?.every(({ delivered }) => delivered)
    // The server may still say `waiting` while bytes flow here. With a session running at 0.4, the
    // view then shows `sending` and stays at 0.4.
    views.update(mediaId, {
      state: isRunning && state === 'waiting' ? 'sending' : state,
      progress: isRunning ? (views.get(mediaId).progress ?? 0) : null,
      ...(delivery && { delivery }),
      ...((isOver || allHaveIt) && { sendPausedAt: null }),
    })
  }

  // Suspends the old connection's sessions, then tidies the views: unwatched ones are forgotten,
  // and those with progress become paused at the fraction kept. The watched items are asked for
  // last, when the views are ready for the answers.
  function onAuthOk() {
    facts.connectedAt = clock.monotonic()
    sessions.interrupt((loaded) => loaded.suspendAll())
    for (const mediaId of views.ids()) {
      if (!watches.has(mediaId)) views.forget(mediaId)
      else if (views.get(mediaId).progress !== null) {
        views.update(mediaId, { progress: null, eta: null, pausedAt: facts.host?.keptFraction(mediaId) ?? null })
      }
    }
    watches.askAgain()
  }

  function onUnsent(mediaId: string) {
    // Remembered, so that a session for this item which arrives later isn't opened.
    facts.unsent.add(mediaId)
    giveUp(mediaId)
    views.updateIfKnown(mediaId, { state: 'deleted', progress: null, sendPausedAt: null })
  }

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'auth-ok':
        return onAuthOk()
      case 'media-direct-state':
        return onState(frame)
      case 'media-session':
        return sessions.run((loaded) => void loaded.run(frame))
      case 'media-session-end':
        return sessions.run((loaded) => loaded.onEnd(frame))
      case 'dm-deleted':
      case 'group-deleted':
      case 'channel-deleted':
        return frame.mediaIds?.forEach(onUnsent)
    }
  }

  function onPartialsCleared(mediaId?: string) {
    // Without an id, all known views lose their paused mark. `updateIfKnown` avoids creating views
    // for items that nobody shows.
    for (const cleared of mediaId ? [mediaId] : views.ids()) views.updateIfKnown(cleared, { pausedAt: null })
  }

  function setDirectHost(host: DirectHost | null) {
    // Setting the same host again must not abandon its running sessions.
    if (host === facts.host) return
    sessions.interrupt((loaded) => loaded.abandonAll())
    stopFollowingPartials()
    facts.host = host
    stopFollowingPartials = host?.onPartialsCleared(onPartialsCleared) ?? (() => {})
  }

  return {
    state: constant({}),
    actions: {
      setDirectHost,
      setDirectAutoAccept(rule: DirectFacts['autoAccept']) {
        facts.autoAccept = rule
      },
      directView: views.get,
      onDirect: views.subscribe,
      // The last argument tells the watches whether a state is already known.
      watchDirect: (mediaId: string, conversationRef: string) =>
        watches.add(mediaId, conversationRef, views.get(mediaId).state !== undefined),
      wantDirect(mediaId: string, conversationRef: string) {
        if (views.get(mediaId).state === 'tap') views.clearFailure(mediaId)
        send({ type: 'media-direct-want', conversationRef, mediaId })
      },
    },
    handle,
    /** The watches stay: what is still on the screen is asked for at the next connect. */
    reset() {
      // Sessions are abandoned before the partials are cleared, so that none is still writing to
      // them.
      sessions.interrupt((loaded) => loaded.abandonAll())
      // The first connection of a run begins with a reset too. What the last run kept must outlast that one.
      if (facts.connectedAt !== null) facts.host?.clearPartials()
      facts.connectedAt = null
      facts.unsent.clear()
      views.reset()
      watches.dropAsks()
    },
    // Nothing needs starting; this only hands back `stopTimers` as the cleanup.
    start: () => views.stopTimers,
  }
}

export type DirectApi = ReturnType<typeof createDirectSync>['actions']

export const useDirectSync = (options: { send: Send }): Slice<DirectApi> => useSlice(options, createDirectSync)
