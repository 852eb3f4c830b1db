import type { Clock } from '../../shared/clock.ts'

const SIGNUP_NOTE_MAX_AGE_MS = 60 * 60_000

const signUpKey = (serverUrl: string, email: string) => `${serverUrl}|${email.trim().toLowerCase()}`

/** The accounts created here in this run: only for them does the vault accept a first identity without asking. */
export class SignUpNotes {
  readonly #clock: Clock
  readonly #notedAt = new Map<string, number>()

  constructor(clock: Clock) {
    this.#clock = clock
  }

  note(serverUrl: string, email: string): void {
    this.#notedAt.set(signUpKey(serverUrl, email), this.#clock.monotonic())
  }

  /** Spends the note, whatever it answers. */
  take(serverUrl: string, email: string): boolean {
    const key = signUpKey(serverUrl, email)
    const notedAt = this.#notedAt.get(key)
    this.#notedAt.delete(key)
    return notedAt !== undefined && this.#clock.monotonic() - notedAt <= SIGNUP_NOTE_MAX_AGE_MS
  }

  clear(): void {
    this.#notedAt.clear()
  }
}
