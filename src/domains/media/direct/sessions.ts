// Runs the sends and receives of Direct-only items that the server starts, and reports how they end.

import { type Clock, pause } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { ClientFrameOf } from '../../../../shared/frames/index.ts'
import type { Send } from '../../../ground/gateway/slice.ts'
import { createGeneration } from '../sync/generation.ts'
import { createMemory } from '../sync/memory.ts'
import type { DirectItem } from '../transport/ports.ts'
import type { DirectHandle, DirectHost, MediaSession } from './host.ts'
import { progressReporter } from './progress.ts'
import type { SessionEnd, Views } from './views.ts'

const MAX_ENDED_ROOMS = 500
const MAX_REPORTED_ROOMS = 200
// Right after a connect, the rule or the list of friends that it reads may not be there yet.
const DIRECT_STARTUP_GRACE_MS = 15_000
const DIRECT_STARTUP_SETTLE_MS = 2500

/** What the slice knows. The sessions only read it. */
export interface DirectFacts {
  /**
   * While this is null, a session that starts is reported as failed without touching any view.
   */
  host: DirectHost | null
  /**
   * Null means the rule isn't there yet, which `#decide` treats differently from a rule that says
   * no.
   */
  autoAccept: ((item: DirectItem) => boolean) | null
  /**
   * Compared with `clock.monotonic()`, so it has to be a reading of that clock and not a wall
   * time.
   */
  connectedAt: number | null
  /**
   * An item in this set makes a starting session stop without a report, and its view isn't turned
   * to delivered.
   */
  unsent: Set<string>
}

interface Channel {
  session: MediaSession
  /**
   * Missing until the host's open call returns, because the channel is registered before that.
   * Closing copes with its absence.
   */
  handle?: DirectHandle
  progress: ReturnType<typeof progressReporter>
  /**
   * The last value shown, not the last one reported: the reporter thins out progress, so this can
   * lag behind the transfer.
   */
  fraction: number
  eta: number | null
}

/**
 * An unknown `toOwn` doesn't count as another person, so no paused send is noted for it.
 */
const isSendToOther = ({ role, toOwn }: MediaSession) => role === 'send' && toOwn === false
/**
 * A lookup that fails counts as not having the item: a send then ends as gone, and a receive goes
 * on to fetch it.
 */
const holds = (host: DirectHost, item: DirectItem) => host.hasLocal(item).catch(() => false)

export class DirectSessions {
  readonly #facts: Readonly<DirectFacts>
  readonly #views: Views
  readonly #send: Send
  readonly #clock: Clock
  /**
   * Each watcher taken from it turns true once `next()` is called, which stops work that was
   * awaiting something across a reconnect or an abandon.
   */
  readonly #generation = createGeneration()
  /** By room. */
  readonly #channels = new Map<string, Channel>()
  /**
   * Rooms whose end has come in. An end can overtake a `run` that is still awaiting, and the room
   * must not be opened after it.
   */
  readonly #endedRooms: ReturnType<typeof createMemory<true>>
  /**
   * Rooms whose receive failed on this side, so that a later end from the server can still add its
   * retry time to the failure shown.
   */
  readonly #reportedRooms: ReturnType<typeof createMemory<true>>

  constructor(facts: DirectFacts, views: Views, send: Send, clock: Clock) {
    this.#facts = facts
    this.#views = views
    this.#send = send
    this.#clock = clock
    this.#endedRooms = createMemory(clock, MAX_ENDED_ROOMS)
    this.#reportedRooms = createMemory(clock, MAX_REPORTED_ROOMS)
  }

  /**
   * A room runs at most once at a time. Each await is followed by a staleness check, since the
   * connection, the room or the item may have changed meanwhile.
   */
  async run(session: MediaSession): Promise<void> {
    const { mediaId, roomId } = session
    const { host, unsent } = this.#facts
    if (this.#channels.has(roomId)) return
    if (!host) return this.#report(session, 'failed')
    const hasEnded = this.#generation.watch()
    const isStale = () => hasEnded() || unsent.has(mediaId) || this.#channels.has(roomId) || this.#hasEnded(roomId)

    try {
      const isHere = await holds(host, session)
      if (isStale()) return
      // A sender that lacks the item answers at once, as waiting would not bring it back.
      if (session.role === 'send') return isHere ? this.#serve(host, session) : this.#report(session, 'gone')
      if (isHere) return this.#settle(session, 'delivered', 'delivered')
      // The pause happens once. Afterwards `#decide` goes by whatever rule is there, even if it is
      // still null.
      if (this.#mayBeTakenSoon(session)) await pause(this.#clock, DIRECT_STARTUP_SETTLE_MS)
      if (!isStale()) this.#decide(host, session)
    } catch (error) {
      console.warn('[direct] session failed to start:', errorText(error))
      // Opening may throw after the channel was registered. Left in the map, it would block every
      // later run for this room and keep its quiet timer alive.
      this.#forget(roomId)
      this.#fail(session)
    }
  }

  onEnd(end: SessionEnd): void {
    const { roomId, mediaId } = end
    // Recorded before the lookup, so that a run still waiting for the store or the startup pause
    // sees it.
    this.#endedRooms.put(roomId, true)
    const channel = this.#channels.get(roomId)
    if (channel?.session.mediaId === mediaId) {
      if (end.reason === 'left') this.#notePause(channel)
      // Closed with `keep` before the failure is marked, because `#markFailed` asks the host how
      // much was kept.
      this.#close(channel, true)
      if (channel.session.role === 'receive') this.#markFailed(mediaId, end)
    } else if (end.retryInMs !== undefined && this.#reportedRooms.get(roomId) && this.#views.get(mediaId).failed) {
      // No channel matches when this side failed first. The view is touched only if it still shows
      // a failure, so a newer state isn't overwritten.
      this.#markFailed(mediaId, end)
    }
  }

  isRunning(mediaId: string): boolean {
    return this.#channelsOf(mediaId).length > 0
  }

  closeItem(mediaId: string): void {
    for (const channel of this.#channelsOf(mediaId)) this.#close(channel, false)
  }

  /** The server has forgotten the sessions of the old connection, and will start new ones. */
  suspendAll(): void {
    // Stops runs that have no channel yet. The loop below reaches only registered ones.
    this.#generation.next()
    for (const channel of [...this.#channels.values()]) {
      this.#notePause(channel)
      this.#close(channel, true)
    }
  }

  abandonAll(): void {
    this.#generation.next()
    this.#endedRooms.clear()
    for (const channel of [...this.#channels.values()]) {
      this.#close(channel, false)
      // Only receives are reported here. A send is just closed, without an outcome.
      if (channel.session.role === 'receive') this.#fail(channel.session)
    }
  }

  #hasEnded(roomId: string) {
    return this.#endedRooms.get(roomId) === true
  }

  #channelsOf(mediaId: string) {
    return [...this.#channels.values()].filter(({ session }) => session.mediaId === mediaId)
  }

  /** A file is never taken unless the person asked for it. */
  #isTaken(session: MediaSession) {
    // A request by the person wins over everything. Otherwise a null rule counts as a no.
    return session.requested === true || (session.kind !== 'file' && this.#facts.autoAccept?.(session) === true)
  }

  #mayBeTakenSoon(session: MediaSession) {
    const { connectedAt } = this.#facts
    // With a connect at 1,000 and a clock at 9,000, 8,000 ms have passed, which is still within
    // the 15,000 of grace.
    const isStartup = connectedAt !== null && this.#clock.monotonic() - connectedAt < DIRECT_STARTUP_GRACE_MS
    return isStartup && session.kind !== 'file' && !this.#isTaken(session)
  }

  /**
   * Without a rule the outcome is failed and the card waits; with a rule that refuses, or for a
   * file, it is declined and the card offers a tap.
   */
  #decide(host: DirectHost, session: MediaSession) {
    if (this.#isTaken(session)) this.#receive(host, session)
    else if (session.kind !== 'file' && !this.#facts.autoAccept) this.#settle(session, 'failed', 'waiting')
    else this.#settle(session, 'declined', 'tap')
  }

  #serve(host: DirectHost, session: MediaSession) {
    const { mediaId, roomId } = session
    // One item can go to several rooms at once, so progress in one redraws the figure for all of
    // them.
    const channel = this.#register(session, () => this.#showServing(mediaId))
    channel.handle = host.openSend(session, host.nameOf(mediaId), {
      onProgress: channel.progress.report,
      // The receiver reports a success.
      onDone: () => this.#forget(roomId),
      onError: (kind) => {
        // Only a lost connection is noted as a pause; after other errors no paused percentage is
        // recorded.
        if (kind === 'connection') this.#notePause(channel)
        this.#close(channel, false)
        this.#fail(session)
      },
    })
    // Shows the new send at 0 before any progress arrives.
    this.#showServing(mediaId)
    if (isSendToOther(session)) this.#views.update(mediaId, { sendPausedAt: null })
  }

  #receive(host: DirectHost, session: MediaSession) {
    const { mediaId, roomId } = session
    // Clears an earlier failure first. Progress starts at 0 and not null, since a failed view with
    // null progress would still read as a failure.
    this.#views.clearFailure(mediaId, { state: 'sending', progress: 0, eta: null })
    const channel = this.#register(session, ({ fraction, eta }) =>
      this.#views.update(mediaId, { progress: fraction, eta }),
    )
    channel.handle = host.openReceive(session, {
      onProgress: channel.progress.report,
      onName: (name) => host.rememberName(mediaId, name),
      onDone: () => {
        // Forgetting stops the quiet timer, which could otherwise write progress over the
        // delivered view.
        this.#forget(roomId)
        host.onReceived(mediaId)
        this.#report(session, 'delivered')
        void this.#showDelivered(host, session)
      },
      onError: () => {
        this.#forget(roomId)
        this.#fail(session)
      },
    })
  }

  /** After the albums' own look into the store: until then their cards would offer "Get it again". */
  async #showDelivered(host: DirectHost, item: DirectItem) {
    // Taken before the lookup, so a suspend or abandon during it leaves the view alone.
    const hasEnded = this.#generation.watch()
    await holds(host, item)
    if (hasEnded() || this.#facts.unsent.has(item.mediaId)) return
    this.#views.clearFailure(item.mediaId, { state: 'delivered', progress: null, eta: null })
  }

  #register(session: MediaSession, show: (channel: Channel) => void): Channel {
    // The callback names `channel` before its declaration, which works because it runs only on
    // later reports.
    const progress = progressReporter(this.#clock, session.bytes, (fraction, eta) =>
      show(Object.assign(channel, { fraction, eta })),
    )
    const channel: Channel = { session, progress, fraction: 0, eta: null }
    this.#channels.set(session.roomId, channel)
    return channel
  }

  #showServing(mediaId: string) {
    const sends = this.#channelsOf(mediaId).filter(({ session }) => session.role === 'send')
    // The slowest send stands for the item: with rooms at 0.8 and 0.3 the view shows 0.3. With no
    // sends left both values become null.
    const [slowest] = sends.sort((a, b) => a.fraction - b.fraction)
    this.#views.update(mediaId, { serving: slowest?.fraction ?? null, servingEta: slowest?.eta ?? null })
  }

  #notePause({ session, fraction }: Channel) {
    // Nothing sent or everything sent isn't a pause, so 0 and 1 are left out.
    if (isSendToOther(session) && fraction > 0 && fraction < 1) this.#views.markSendPaused(session.mediaId, fraction)
  }

  /**
   * The room leaves the map before the handle closes, so `isRunning` no longer counts it by then.
   */
  #close({ session, handle }: Channel, keep: boolean) {
    this.#forget(session.roomId)
    handle?.close({ keep })
  }

  /**
   * Harmless for an unknown room. The entry is deleted first, so the serving figure is worked out
   * from the sends that remain.
   */
  #forget(roomId: string) {
    const channel = this.#channels.get(roomId)
    this.#channels.delete(roomId)
    channel?.progress.stop()
    if (channel?.session.role === 'send') this.#showServing(channel.session.mediaId)
  }

  /**
   * For receives that end without a transfer: the server gets the outcome, the card gets the
   * state.
   */
  #settle(session: MediaSession, outcome: 'delivered' | 'failed' | 'declined', state: 'delivered' | 'waiting' | 'tap') {
    this.#report(session, outcome)
    this.#views.clearFailure(session.mediaId, { state, progress: null, eta: null })
  }

  #fail(session: MediaSession) {
    this.#report(session, 'failed')
    // A failed send leaves the item's failure view alone, as that describes receiving.
    if (session.role === 'send') return
    this.#reportedRooms.put(session.roomId, true)
    this.#markFailed(session.mediaId)
  }

  #markFailed(mediaId: string, end?: SessionEnd) {
    // Without a host, or with nothing kept, the failure carries no paused fraction.
    this.#views.markFailed(mediaId, this.#facts.host?.keptFraction(mediaId) ?? null, end)
  }

  #report({ mediaId, roomId }: MediaSession, outcome: ClientFrameOf<'media-direct-done'>['outcome']) {
    this.#send({ type: 'media-direct-done', mediaId, roomId, outcome })
  }
}
