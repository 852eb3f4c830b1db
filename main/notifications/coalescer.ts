import type { Clock } from '../../shared/clock.ts'
import type { Desktop, ToastHandle } from './desktop.ts'
import type { PresentToast, Toast } from './presenter.ts'
import { isCovered } from './read-registry.ts'

/** Not every unlock is reported as an event. */
const HOLD_POLL_MS = 5000

/** One for each message that a toast stands for. */
type Times = (number | undefined)[]

interface Live {
  times: Times
  handle?: ToastHandle | null
}

interface Held {
  times: Times
  /** Of the newest message. */
  toast: Toast
}

function newestOf(times: Times): number | undefined {
  const known = times.filter((ts) => ts !== undefined)
  return known.length > 0 ? known.reduce((newest, ts) => Math.max(newest, ts)) : undefined
}

const isOlder = (toast: Toast, than: Toast) => toast.ts !== undefined && than.ts !== undefined && toast.ts < than.ts

function countedBody(body: string, count: number): string {
  if (count < 2) return body
  return body ? `${count} new messages: ${body}` : `${count} new messages`
}

function summaryOf(held: Held[]): Toast {
  const total = held.reduce((sum, { times }) => sum + times.length, 0)
  return {
    title: 'While you were away',
    body: `${total} new messages in ${held.length} conversations`,
    noFlash: held.every(({ toast }) => toast.noFlash),
  }
}

/** Keeps one counted toast for each conversation, and holds messages back while the screen is locked. */
export class ToastCoalescer {
  readonly #live = new Map<string, Live>()
  readonly #held = new Map<string, Held>()
  readonly #desktop: Desktop
  readonly #clock: Clock
  readonly #present: PresentToast
  #stopPoll?: () => void

  constructor(desktop: Desktop, clock: Clock, present: PresentToast) {
    this.#desktop = desktop
    this.#clock = clock
    this.#present = present
  }

  add(toast: Toast): void {
    if (!toast.tag) this.#present(toast)
    else if (this.#desktop.isScreenLocked()) this.#hold(toast.tag, toast)
    else {
      this.onUnlocked()
      this.#show(toast.tag, toast, [toast.ts])
    }
  }

  /** Whoever comes back to the window sees there what they missed. */
  onUnlocked(): void {
    if (this.#desktop.isForeground()) this.forget()
    else this.#flush()
  }

  /** Only takes the messages out of the counts; closing their toasts is the registry's work. */
  dismiss(tag: string, readUpTo?: number): void {
    for (const entries of [this.#live, this.#held]) {
      const entry = entries.get(tag)
      if (!entry) continue
      entry.times = entry.times.filter((ts) => !isCovered(ts, readUpTo))
      if (entry.times.length === 0) entries.delete(tag)
    }
    if (this.#held.size === 0) this.#endHold()
  }

  /** Toasts on the screen stay; the next message starts counting again. */
  forget(): void {
    this.#endHold()
    this.#live.clear()
  }

  #show(tag: string, toast: Toast, added: Times) {
    const before = this.#live.get(tag)
    before?.handle?.close()
    const times = [...(before?.times ?? []), ...added]
    const entry: Live = { times }
    this.#live.set(tag, entry)

    const onGone = () => {
      if (this.#live.get(tag) === entry) this.#live.delete(tag)
    }
    const counted = { ...toast, body: countedBody(toast.body, times.length), ts: newestOf(times) }
    entry.handle = this.#present(counted, { readClears: true, onGone })
    if (!entry.handle) onGone()
  }

  #hold(tag: string, toast: Toast) {
    const held = this.#held.get(tag) ?? { times: [], toast }
    held.times.push(toast.ts)
    if (!isOlder(toast, held.toast)) held.toast = toast
    this.#held.set(tag, held)
    this.#stopPoll ??= this.#clock.every(HOLD_POLL_MS, () => {
      if (!this.#desktop.isScreenLocked()) this.onUnlocked()
    })
  }

  #flush() {
    const held = [...this.#held]
    this.#endHold()
    if (held.length > 1) this.#present(summaryOf(held.map(([, entry]) => entry)))
    else for (const [tag, { toast, times }] of held) this.#show(tag, toast, times)
  }

  #endHold() {
    this.#stopPoll?.()
    this.#stopPoll = undefined
    this.#held.clear()
  }
}
