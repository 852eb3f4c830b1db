/*
 * Keeps the sign-ins that wait for approval in the sync state and limits how often a session can
 * appear there. A session not yet listed must pass the show counter, while one already listed is
 * renewed without being counted. The counts live apart from the visible hints, so dismissing a
 * hint doesn't restore its shows.
 */
import { certifiedOf, type SecretFrame, type WaitingHint } from './state.ts'
import { Subject } from './subject.ts'

const WAITING_SHOW_MS = 120_000
const WAITING_PER_HOUR = 3
const WAITING_SHOWS_PER_SESSION = 2
const HINTS_KEPT = 4
const HOUR_MS = 3_600_000

interface Shown {
  at: number
  shows: number
  withdrawn?: boolean
}

/** Sign-ins that wait for approval. Anyone with the password can raise one, so only a few are shown. */
export class WaitingHints extends Subject {
  readonly #shown = new Map<string, Shown>()

  onWaiting({ fromSession, sdId, label = 'Device', platform, until }: SecretFrame<'secret-device-waiting'>): void {
    if (until === 0) {
      const shown = this.#shown.get(fromSession)
      // Lifts the wait before this session's next show, but the shows already counted stay.
      if (shown) shown.withdrawn = true
      this.dismiss(fromSession)
      return
    }
    const { state, clock } = this.sync
    if (!certifiedOf(state)) return

    const now = clock.now()
    const others = state.waiting.filter((hint) => hint.fromSession !== fromSession)
    const renewed = others.length < state.waiting.length
    if (!renewed && !this.#countShow(fromSession, now)) return
    const hint: WaitingHint = { fromSession, sdId, label, platform, expiresAt: now + WAITING_SHOW_MS }
    this.sync.set({ waiting: [hint, ...others.filter(({ expiresAt }) => expiresAt > now)].slice(0, HINTS_KEPT) })
  }

  dismiss(fromSession: string): void {
    const { waiting } = this.sync.state
    const others = waiting.filter((hint) => hint.fromSession !== fromSession)
    if (others.length < waiting.length) this.sync.set({ waiting: others })
  }

  reset(): void {
    this.#shown.clear()
  }

  /** False when the session may not be shown now. */
  #countShow(session: string, now: number): boolean {
    // Drops counts whose last show is an hour old, which frees places for new sessions. Three
    // sessions can be counted at once, with two shows each. A second show 60,000 ms after the
    // first is refused, unless the hint was withdrawn; from 120,000 ms on it passes.
    for (const [other, { at }] of this.#shown) if (now - at >= HOUR_MS) this.#shown.delete(other)
    const shown = this.#shown.get(session)
    const capped = shown
      ? shown.shows >= WAITING_SHOWS_PER_SESSION || (now - shown.at < WAITING_SHOW_MS && !shown.withdrawn)
      : this.#shown.size >= WAITING_PER_HOUR
    if (!capped) this.#shown.set(session, { at: now, shows: (shown?.shows ?? 0) + 1 })
    return !capped
  }
}
