// What a Direct-only card says, and the line under the sender's message.
import type { MediaDirectState } from '../../../../shared/frames/index.ts'
import { MOBILE_DIRECT_RECEIVE_MAX_BYTES } from '../../../../shared/limits.ts'
import { formatBytes } from '../../../../shared/media/labels.ts'
import type { DirectView } from '../transport/ports.ts'

/**
 * An empty `senderName` is replaced by "the sender" in `directTileCopy`.
 */
export interface DirectWho {
  senderName: string
  senderOnPhoneOnly: boolean
  /** The viewer sent the message: the item is on another of their devices. */
  self: boolean
}

interface DirectCopy {
  /**
   * The visible text. `spoken` builds the version read aloud, with the item's name in front and
   * "percent" written out.
   */
  label: string
  spoken(itemName: string): string
  /** The card offers "Get". */
  action?: 'want'
}

/** `spoken` is what follows the item's name. */
const says = (label: string, spoken: string): DirectCopy => ({ label, spoken: (itemName) => itemName + spoken })
/**
 * The same copy as `says` builds, plus the action that makes the card show its button.
 */
const offers = (label: string, spoken: string): DirectCopy => ({ ...says(label, spoken), action: 'want' })

/** Never 100 while something is still missing. */
const percentOf = (fraction: number, least = 0) => Math.min(99, Math.max(least, Math.floor(fraction * 100)))
/**
 * Null when nothing is kept, so callers can leave the phrase out. Anything above zero counts as at
 * least 1: 0.004 gives 1, and 0.999 gives 99.
 */
const keptPercent = (fraction: number | null | undefined) => (fraction && fraction > 0 ? percentOf(fraction, 1) : null)

/**
 * Rounds up in steps that grow with the time, so the text changes less often: 7 seconds read as
 * "10 s left", 61 as "2 min left".
 */
export function formatEta(seconds: number): string {
  if (seconds < 5) return 'a few seconds left'
  if (seconds < 60) return `${Math.ceil(seconds / 5) * 5} s left`
  if (seconds < 3600) return `${Math.ceil(seconds / 60)} min left`
  const minutes = Math.ceil((seconds % 3600) / 60)
  // Rounding up can give 60 minutes, and a full hour gives 0. Both fall through to whole hours:
  // 7,190 seconds read as "2 h left", while 3,700 read as "1 h 2 min left".
  if (minutes >= 1 && minutes <= 59) return `${Math.floor(seconds / 3600)} h ${minutes} min left`
  return `${Math.ceil(seconds / 3600)} h left`
}

/**
 * Null and undefined add nothing, not even the separator. An estimate of 0 is still a number and
 * is shown.
 */
const etaAfter = (separator: string, eta: number | null | undefined) =>
  typeof eta === 'number' ? separator + formatEta(eta) : ''

/**
 * A failure yields to states that say more, such as delivered or deleted, and to a receive that is
 * under way, which is told by its numeric progress.
 */
const showsFailure = ({ failed, state, progress }: DirectView) =>
  failed === true && (!state || state === 'waiting' || state === 'tap' || (state === 'sending' && progress === null))

/** The time to which the card counts down, if it does. */
export const directCountdownUntil = (view: DirectView): number | null =>
  showsFailure(view) && view.failReason !== 'left' ? (view.retryAt ?? null) : null

function retryText(retryAt: number | null | undefined, now: number) {
  if (typeof retryAt !== 'number') return 'retrying shortly'
  // Rounded up, so 4,200 ms left read as 5 s, and 0 is never shown: from the due time on the text
  // says it is retrying.
  const seconds = Math.ceil((retryAt - now) / 1000)
  return seconds > 0 ? `retrying in ${seconds} s` : 'retrying…'
}

/** The spoken text has no countdown: a focused button would be read out every second. */
function failureCopy(view: DirectView, name: string, self: boolean, now: number): DirectCopy {
  // `pausedAt` is a fraction; with nothing kept, both paused phrases stay empty.
  const kept = keptPercent(view.pausedAt)
  const paused = kept ? `paused at ${kept}%, ` : ''
  const pausedSpoken = kept ? `, paused at ${kept} percent` : ''
  // A failure that isn't a departure gets the countdown. After a departure there is no time to
  // count to, so the text names who must come back.
  if (view.failReason !== 'left') {
    const spoken = `, couldn’t be received${pausedSpoken}. It is tried again by itself, or Get to ask again`
    return offers(`Couldn’t receive — ${paused}${retryText(view.retryAt, now)}`, spoken)
  }
  // The other device is blamed when the viewer sent the item or when `failOwn` is set; otherwise
  // the sender is named.
  const [reason, spoken, resume] =
    self || view.failOwn
      ? ['Your other device went offline', 'your other device went offline', 'continues when it’s back']
      : [`${name} left Palvorin`, `${name} left Palvorin`, 'continues when they’re back']
  return offers(`${reason} — ${paused}${resume}`, `: ${spoken}${pausedSpoken}. It ${resume}, or Get to ask again`)
}

/**
 * Wording for a viewer who is also the sender. States left out here fall back to `GENERAL_COPY`.
 */
const OWN_COPY: Partial<Record<MediaDirectState, DirectCopy>> = {
  waiting: says('Waiting for your other device', ', waiting for your other device'),
  tap: offers('Get it from your other device', ', sent directly. Get it from your other device'),
  delivered: offers('Get it again', ' is not on this device. Get it again from your other device'),
  unservable: says(
    'Not available — your devices no longer have it',
    ' is not available. Your devices no longer have it',
  ),
}

/**
 * The full record makes the type checker demand an entry for each state, so the fallback in
 * `directTileCopy` finds one.
 */
const GENERAL_COPY: Record<MediaDirectState, (name: string, view: DirectView, who: DirectWho) => DirectCopy> = {
  waiting(name, { pausedAt }, { senderOnPhoneOnly }) {
    // A part kept from an earlier receive is mentioned too: 0.42 adds "42% here".
    const kept = keptPercent(pausedAt)
    const what = `for ${name} to ${senderOnPhoneOnly ? 'open Palvorin' : 'be online'}`
    if (!kept) return says(`Waiting ${what}`, `, waiting ${what}`)
    return says(`Waiting ${what} — ${kept}% here`, `, waiting ${what}, ${kept} percent here`)
  },
  sending(_name, { progress, eta }) {
    // Null means no figure is known, which differs from 0: that one reads "Receiving 0%".
    if (progress === null) return says('Receiving…', ', receiving')
    const percent = percentOf(progress)
    return says(`Receiving ${percent}%${etaAfter(' · ', eta)}`, `, receiving, ${percent} percent${etaAfter(', ', eta)}`)
  },
  delivered: (name) => offers('Get it again', ` is not on this device. Get it again from ${name}`),
  tap: (name) => offers(`Get it from ${name}`, `, sent directly. Get it from ${name}`),
  'phone-too-large': () =>
    says(
      `Over ${formatBytes(MOBILE_DIRECT_RECEIVE_MAX_BYTES)} — open it on your computer`,
      ' is too large for the phone. Open it on your computer',
    ),
  unservable: (name) =>
    says(
      `Not available — ${name}’s devices no longer have it`,
      ` is not available. ${name}’s devices no longer have it`,
    ),
  deleted: () => says('Deleted', ' was deleted'),
  'not-allowed': () => says('No access', ', you no longer have access'),
  // Carries the action, so the person can ask again from the same card.
  retry: () => offers('Couldn’t ask — try again', ', couldn’t ask for it. Get to try again'),
}

/**
 * The order matters: a failure that applies comes before the state, and a view without a state
 * gets the neutral text. `now` must be on the same time scale as `retryAt`.
 */
export function directTileCopy(view: DirectView, who: DirectWho, now: number): DirectCopy {
  const name = who.senderName || 'the sender'
  if (showsFailure(view)) return failureCopy(view, name, who.self, now)
  if (!view.state) return says('Direct only', ', sent directly')
  return (who.self && OWN_COPY[view.state]) || GENERAL_COPY[view.state](name, view, who)
}

/**
 * Skips null and undefined but keeps 0, so an item that has just started counts as the least.
 * Without any number the result is null, where `Math.min()` would give Infinity.
 */
const least = (fractions: readonly (number | null | undefined)[]) => {
  const known = fractions.filter((fraction) => typeof fraction === 'number')
  return known.length > 0 ? Math.min(...known) : null
}

/** What the sender sees of a whole message: a person has it once every item has reached them. */
export function messageView(views: readonly DirectView[]): DirectView {
  // Views without a delivery list drop out here. The length check below then leaves `delivery`
  // undefined, since nobody can be said to have the whole message.
  const deliveries = views.flatMap(({ delivery }) => (delivery ? [delivery] : []))
  // Someone who has the first of two items but not the second counts as not delivered, and so does
  // someone missing from one of the lists.
  const hasAll = (userId: string) =>
    deliveries.every((delivery) => delivery.some((each) => each.userId === userId && each.delivered))
  // The item furthest behind stands for the message, and the estimate is taken from the first view
  // with that same fraction.
  const serving = least(views.map((view) => view.serving))
  return {
    progress: null,
    delivery:
      deliveries.length === views.length
        ? deliveries[0]?.map(({ userId }) => ({ userId, delivered: hasAll(userId) }))
        : undefined,
    serving,
    servingEta: views.find((view) => view.serving === serving)?.servingEta,
    sendPausedAt: least(views.map((view) => view.sendPausedAt)),
  }
}

/**
 * A running send comes first, then the wait or delivery of a single recipient, then the count for
 * several. Null means there is no line to show.
 */
export function directDeliveryLine(
  view: DirectView,
  nameOf: (userId: string) => string,
  isGroup: boolean,
): string | null {
  const { delivery = [], serving, servingEta } = view
  const [first] = delivery
  const done = delivery.filter(({ delivered }) => delivered).length
  // The check on `first` matters for an empty list, where 0 of 0 would otherwise pass as everyone.
  const allHaveIt = first !== undefined && done === delivery.length
  // Once all have it, a send still running no longer hides the delivered text.
  if (typeof serving === 'number' && !allHaveIt) return `Sending ${percentOf(serving)}%${etaAfter(' · ', servingEta)}`
  if (!first) return null
  // A group with one recipient skips this branch and gets the wording for everyone.
  if (!isGroup && delivery.length === 1) {
    const kept = keptPercent(view.sendPausedAt)
    const paused = kept ? ` — paused at ${kept}%` : ''
    return allHaveIt ? 'Delivered' : `Waiting for ${nameOf(first.userId) || 'them'}${paused}`
  }
  if (allHaveIt) return 'Delivered to everyone'
  // With 2 of 5 done it reads "Delivered to 2 of 5"; with none done, a count of zero is avoided.
  return done === 0 ? 'Waiting for everyone' : `Delivered to ${done} of ${delivery.length}`
}

/** Without the figures that change all the time. */
export const directLineSpoken = (line: string): string => line.replace(/^Sending \d+%( · [^·—]* left)?/, 'Sending')
