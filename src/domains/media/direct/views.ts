// What the cards show of each Direct-only item, with the marks that fade by themselves.
import type { Clock } from '../../../../shared/clock.ts'
import { DAY_MS } from '../../../../shared/days.ts'
import type { ServerFrameOf } from '../../../../shared/frames/index.ts'
import { createListeners } from '../transport/listeners.ts'
import type { DirectView } from '../transport/ports.ts'

const DIRECT_FAILED_SHOW_MS = 75_000
const RETRY_HINT_MAX_MS = 10 * 60_000
const RETRY_GRACE_MS = 10_000
const DIRECT_SEND_PAUSE_KEEP_MS = DAY_MS

/**
 * One shared object stands for every item without an entry, so repeated reads of an unknown item
 * return the same reference.
 */
const NO_VIEW: DirectView = { progress: null }
const NOT_FAILED = { failed: false, failReason: null, failOwn: false, retryAt: null }

export type SessionEnd = ServerFrameOf<'media-session-end'>
export type Views = ReturnType<typeof createViews>

function createTimers(clock: Clock) {
  const stops = new Map<string, () => void>()
  return {
    // A key has one live timer at most: the earlier one is stopped first, otherwise a mark renewed
    // late in its time would fade with the old timer.
    restart(key: string, ms: number, run: () => void) {
      stops.get(key)?.()
      stops.set(key, clock.after(ms, run))
    },
    stop: (key: string) => stops.get(key)?.(),
    stopAll() {
      for (const stop of stops.values()) stop()
      stops.clear()
    },
  }
}

/** What the server doesn't say stays as it is shown. */
function failureMarks(view: DirectView, end: SessionEnd | undefined, now: number) {
  // A view that is no longer marked failed starts from the blank marks, so a reason or retry time
  // from an earlier failure isn't carried into a new one.
  const { failReason = null, failOwn = false, retryAt = null } = view.failed ? view : NOT_FAILED
  const retryInMs = end?.retryInMs
  // `failOwn` changes together with the reason, so it can't describe an older one. The server's
  // delay is held between 0 and ten minutes: 900,000 ms gives now + 600,000, and -5 gives now.
  return {
    failed: true,
    ...(end?.reason ? { failReason: end.reason, failOwn: end.holderOwn === true } : { failReason, failOwn }),
    retryAt: retryInMs === undefined ? retryAt : now + Math.min(RETRY_HINT_MAX_MS, Math.max(0, retryInMs)),
  }
}

export function createViews(clock: Clock) {
  const views = new Map<string, DirectView>()
  const changed = createListeners<[mediaId: string]>('[direct] listener failed:')
  const failureTimers = createTimers(clock)
  const pauseTimers = createTimers(clock)
  const get = (mediaId: string) => views.get(mediaId) ?? NO_VIEW

  function update(mediaId: string, change: Partial<DirectView>) {
    // An item without an entry compares as an empty object, so even `progress: null` counts as a
    // change and creates the entry. If every given field is equal already, nothing is stored and
    // no listener runs.
    const old: Record<string, unknown> = { ...views.get(mediaId) }
    if (Object.entries(change).every(([field, value]) => old[field] === value)) return
    views.set(mediaId, { ...get(mediaId), ...change })
    changed.notify(mediaId)
  }

  // For the timers: one that fires after its item was forgotten must not create the item again.
  const updateIfKnown = (mediaId: string, change: Partial<DirectView>) =>
    void (views.has(mediaId) && update(mediaId, change))

  function stopTimers() {
    failureTimers.stopAll()
    pauseTimers.stopAll()
  }

  return {
    get,
    update,
    updateIfKnown,
    stopTimers,
    ids: () => [...views.keys()],
    forget: (mediaId: string) => void views.delete(mediaId),
    subscribe: changed.subscribe,
    markFailed(mediaId: string, kept: number | null, end?: SessionEnd) {
      const now = clock.now()
      const marks = failureMarks(get(mediaId), end, now)
      // With a retry time 60 s ahead the mark stays for 70 s, which leaves the retry 10 s to
      // begin. Without a retry time it stays for 75 s.
      const showMs = marks.retryAt === null ? DIRECT_FAILED_SHOW_MS : Math.max(0, marks.retryAt - now) + RETRY_GRACE_MS
      failureTimers.restart(mediaId, showMs, () => updateIfKnown(mediaId, NOT_FAILED))
      update(mediaId, { ...marks, state: 'waiting', progress: null, eta: null, pausedAt: kept })
    },
    clearFailure(mediaId: string, change?: Partial<DirectView>) {
      failureTimers.stop(mediaId)
      // `NOT_FAILED` is spread after `change`, so the caller's change can't bring the failure
      // back. Without a change, a view that hasn't failed keeps its `pausedAt`.
      if (change || get(mediaId).failed) update(mediaId, { ...change, ...NOT_FAILED, pausedAt: null })
    },
    markSendPaused(mediaId: string, fraction: number) {
      pauseTimers.restart(mediaId, DIRECT_SEND_PAUSE_KEEP_MS, () => updateIfKnown(mediaId, { sendPausedAt: null }))
      update(mediaId, { sendPausedAt: fraction })
    },
    reset() {
      stopTimers()
      // The ids are copied before the map is emptied, so that listeners are told when `get`
      // already returns the blank view.
      const mediaIds = [...views.keys()]
      views.clear()
      for (const mediaId of mediaIds) changed.notify(mediaId)
    },
  }
}
