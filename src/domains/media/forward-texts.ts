/*
 * Words the messages around forwarding attachments: why an upload failed, what is still waiting,
 * what one-day retention rules out and what a forward will lose. The functions share no state and
 * depend only on their arguments. Texts that take a count use the singular for exactly 1 and the
 * plural otherwise. `forwardUploadRetryable` gives a decision instead of a text, from the same
 * refusal that `forwardUploadFailedText` explains.
 */
import type { UploadRefusal } from './prepared.ts'
import { mediaUploadRefusedText, storageFullText } from './upload-refusals.ts'

/**
 * `quota` isn't among them, since the user can free space and try again, as its text says.
 */
const LASTING_REFUSALS = ['denied', 'too-large', 'storage-off', 'kind-off']

/**
 * A failure without a refusal counts as passing: undefined and `quota` give true, `denied` gives
 * false.
 */
export const forwardUploadRetryable = (refusal?: UploadRefusal): boolean =>
  !refusal || !LASTING_REFUSALS.includes(refusal.reason)

export function forwardUploadFailedText(refusal?: UploadRefusal): string {
  if (!refusal) return "Couldn't upload the attachments just now."
  if (refusal.reason === 'denied') return "You can't post attachments there."
  if (refusal.reason === 'kind-off') return "Files, videos and notes can't be forwarded right now."
  // Other reasons, such as `too-large`, use the general upload wording. Only `quota` gets past
  // this line.
  if (refusal.reason !== 'quota') return mediaUploadRefusedText(refusal)
  return `${storageFullText(refusal)} Remove older server copies under Images in Settings, then try again.`
}

export const forwardWaitingText = (count: number): string =>
  count === 1
    ? "One attachment isn't on this device yet and couldn't be loaded just now."
    : `${count} attachments aren't on this device yet and couldn't be loaded just now.`

export const forwardOneDayGrantText = (count: number): string =>
  count === 1
    ? "This attachment was sent to be kept for 1 day, and this device can't send it that way yet. Try again in a moment."
    : "These attachments were sent to be kept for 1 day, and this device can't send them that way yet. Try again in a moment."

export const forwardOneDayDirectText = (count: number): string =>
  count === 1
    ? "This attachment was sent to be kept for 1 day, so it can't go as Direct only. Pick 30 days or 1 day under Images in Settings, then forward it again."
    : "These attachments were sent to be kept for 1 day, so they can't go as Direct only. Pick 30 days or 1 day under Images in Settings, then forward them again."

/**
 * `count` only chooses singular or plural. One blocked attachment is enough for the one-day
 * reason, so a count of 3 with 1 blocked words it for all three.
 */
export function forwardNothingLeftText(count: number, oneDayBlocked: number): string {
  if (oneDayBlocked > 0) {
    return count === 1
      ? "This attachment was sent to be kept for 1 day, and it can't be kept that briefly here. Forward it to a direct message or group instead."
      : "These attachments were sent to be kept for 1 day, and they can't be kept that briefly here. Forward them to a direct message or group instead."
  }
  return count === 1
    ? "This attachment can't be forwarded — it's no longer available."
    : "These attachments can't be forwarded — they're no longer available."
}

interface ForwardLoss {
  attachments: number
  /** Missing already, since the message was itself forwarded. */
  priorDropped: number
  /**
   * When true, `attachments` don't count as lost.
   */
  carries: boolean
}

/** Says before a forward what won't go along. */
export function forwardImagesNote({ attachments, priorDropped, carries }: ForwardLoss): string | null {
  // With 3 attachments and 1 dropped earlier, the loss is 4 if nothing is carried and 1 if the
  // attachments go along.
  const lost = priorDropped + (carries ? 0 : attachments)
  if (lost === 0) return null
  if (!carries) {
    return lost === 1
      ? "The attachment won't be forwarded — only the text."
      : `The ${lost} attachments won't be forwarded — only the text.`
  }
  return lost === 1
    ? 'One attachment was already missing from this message and stays missing.'
    : `${lost} attachments were already missing from this message and stay missing.`
}
