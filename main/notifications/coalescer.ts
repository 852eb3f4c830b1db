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
export function createToastCoalescer(desktop: Desktop, clock: Clock, presentToast: PresentToast) {
  const live = new Map<string, Live>()
  const held = new Map<string, Held>()
  let stopPoll: (() => void) | undefined

  function show(tag: string, toast: Toast, added: Times) {
    const before = live.get(tag)
    before?.handle?.close()
    const times = [...(before?.times ?? []), ...added]
    const entry: Live = { times }
    live.set(tag, entry)

    const onGone = () => {
      if (live.get(tag) === entry) live.delete(tag)
    }
    const counted = { ...toast, body: countedBody(toast.body, times.length), ts: newestOf(times) }
    entry.handle = presentToast(counted, { readClears: true, onGone })
    if (!entry.handle) onGone()
  }

  function hold(tag: string, toast: Toast) {
    const entry = held.get(tag) ?? { times: [], toast }
    entry.times.push(toast.ts)
    if (!isOlder(toast, entry.toast)) entry.toast = toast
    held.set(tag, entry)
    stopPoll ??= clock.every(HOLD_POLL_MS, () => {
      if (!desktop.isScreenLocked()) onUnlocked()
    })
  }

  function endHold() {
    stopPoll?.()
    stopPoll = undefined
    held.clear()
  }

  function flush() {
    const waiting = [...held]
    endHold()
    if (waiting.length > 1) presentToast(summaryOf(waiting.map(([, entry]) => entry)))
    else for (const [tag, { toast, times }] of waiting) show(tag, toast, times)
  }

  /** Toasts on the screen stay; the next message starts counting again. */
  function forget() {
    endHold()
    live.clear()
  }

  /** Whoever comes back to the window sees there what they missed. */
  function onUnlocked() {
    if (desktop.isForeground()) forget()
    else flush()
  }

  return {
    forget,
    onUnlocked,

    add(toast: Toast) {
      if (!toast.tag) return void presentToast(toast)
      if (desktop.isScreenLocked()) return hold(toast.tag, toast)
      onUnlocked()
      show(toast.tag, toast, [toast.ts])
    },

    /** Only takes the messages out of the counts; closing their toasts is the registry's work. */
    dismiss(tag: string, readUpTo?: number) {
      for (const entries of [live, held]) {
        const entry = entries.get(tag)
        if (!entry) continue
        entry.times = entry.times.filter((ts) => !isCovered(ts, readUpTo))
        if (entry.times.length === 0) entries.delete(tag)
      }
      if (held.size === 0) endHold()
    },
  }
}
