/*
 * Pairs requests sent over a link with the frames that answer them. `awaitReply` registers a
 * waiter and then sends; `offer` shows an incoming frame to the waiters, and `giveUpAll` ends them
 * with null. A match, a timeout, a send that throws and giving up all go through `settle`, which
 * stops the timer and takes the waiter out of the shared set.
 */
import type { Clock } from '../../../../shared/clock.ts'
import type { ClientFrame, ServerFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'

/** The wait for any answer of the server. */
export const REPLY_MS = 15_000

/**
 * Attempt 1 waits 5 s and attempt 3 waits 15 s; from attempt 12 on the wait stays at 60 s.
 */
export const retryDelayMs = (attempt: number): number => Math.min(5000 * attempt, 60_000)

type ReplyType = ServerFrame['type']

interface Link {
  readonly clock: Clock
  send(frame: ClientFrame): unknown
}

interface Waiter {
  offer(frame: ServerFrame): void
  giveUp(): void
}

const isOneOf = <Type extends ReplyType>(frame: ServerFrame, types: readonly Type[]): frame is ServerFrameOf<Type> =>
  types.some((type) => type === frame.type)

export class Replies {
  readonly #link: Link
  readonly #waiters = new Set<Waiter>()

  constructor(link: Link) {
    this.#link = link
  }

  /** Sends `request`. Resolves with the first later frame that matches, or null when none can come or comes in time. */
  awaitReply<Type extends ReplyType>(
    request: ClientFrame,
    types: readonly Type[],
    match: (frame: ServerFrameOf<Type>) => boolean = () => true,
    ms = REPLY_MS,
  ): Promise<ServerFrameOf<Type> | null> {
    return new Promise((resolve) => {
      const settle = (reply: ServerFrameOf<Type> | null) => {
        stopTimer()
        this.#waiters.delete(waiter)
        resolve(reply)
      }
      const waiter: Waiter = {
        offer: (frame) => isOneOf(frame, types) && match(frame) && settle(frame),
        giveUp: () => settle(null),
      }
      const stopTimer = this.#link.clock.after(ms, waiter.giveUp)
      // Registered before the send, so that an answer offered while `send` still runs finds its
      // waiter.
      this.#waiters.add(waiter)
      try {
        this.#link.send(request)
      } catch (error) {
        console.warn(`[secret] sending ${request.type} failed`, error)
        waiter.giveUp()
      }
    })
  }

  offer(frame: ServerFrame): void {
    // A match doesn't use the frame up: two waiters for the same type can both settle on it.
    for (const waiter of this.#waiters) waiter.offer(frame)
  }

  giveUpAll(): void {
    for (const waiter of this.#waiters) waiter.giveUp()
  }
}
