/*
 * Turns events about the account's devices into sentences. `secretNoticeText` reduces a notice to
 * a few facts and hands them to the function that `NOTICES` holds for its kind. The other two
 * exports word a device that waits for approval and one that was just added, and both take their
 * noun from `deviceNoun`. A label goes through `isolate` wherever it enters a sentence.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { railTimeLabel } from '../../../../shared/days.ts'
import type { SecretNotice, SecretNoticeKind } from '../../../../shared/frames/secret.ts'
import type { SecretPlatform } from '../../../../shared/secret/platform.ts'

/**
 * Shared by the two `hk-` kinds, which read the same to the user.
 */
const HISTORY_UPDATED = 'Your secret chat history was updated.'

/**
 * What `secretNoticeText` passes on. It has already compared the device's id with this device, so
 * the sentences need neither the id nor the callback.
 */
interface NoticeFacts {
  /**
   * Not empty: a missing or empty label has become “Device” by then.
   */
  label: string
  /**
   * Read only by `reset-landed`, where “linked” picks the longer sentence and anything else,
   * undefined included, the short one.
   */
  how?: string
  /** The notice is about this device. */
  me: boolean
}

/**
 * `satisfies` makes the compiler demand a sentence for every `SecretNoticeKind`, while the Map's
 * string keys still allow a lookup with an unknown kind. A Map also has no inherited entries, so
 * “constructor” yields undefined.
 */
const NOTICES: ReadonlyMap<string, (facts: NoticeFacts) => string> = new Map(
  Object.entries({
    'identity-created': ({ label }) =>
      `Secret chats were set up on ${isolate(label)}. If that wasn’t you, change your password.`,
    'device-added': ({ me, label }) =>
      me
        ? 'This device can now read your secret chats.'
        : `${isolate(label)} can now read your secret chats. If you didn’t approve it, remove it and start fresh.`,
    'device-removed': ({ me }) =>
      me ? 'This device was removed from your secret chats.' : 'A device was removed from your secret chats.',
    'reset-requested': () => 'Someone asked to start your secret chats fresh. If that wasn’t you, stop it.',
    'reset-landed': ({ how }) =>
      how === 'linked'
        ? 'Your secret chats were started fresh from one of your devices.'
        : 'Your secret chats were started fresh.',
    'reset-cancelled': () => 'The request to start your secret chats fresh was cancelled.',
    'recovery-added': () => 'A recovery key was added to your secret chats. If that wasn’t you, check your devices.',
    'recovery-removed': () => 'The recovery key of your secret chats was removed.',
    'seal-requested': ({ me }) =>
      me ? 'Asked your other devices for your new keys.' : 'One of your devices is waiting for your new keys.',
    'hk-bundle': () => HISTORY_UPDATED,
    'hk-retained': () => HISTORY_UPDATED,
    // A notice without an `sdId` counts as another device's, so it gets the second sentence, with
    // its warning.
    restored: ({ me, label }) =>
      me
        ? 'Your secret chats were restored on this device.'
        : `Secret chats were restored on ${isolate(label)} with your recovery key. Not you? Check your devices.`,
    'keys-changed': () => 'Your private-chat keys were changed on another device.',
  } satisfies Record<SecretNoticeKind, (facts: NoticeFacts) => string>),
)

/** Undefined for a kind that this version doesn't know. */
export const secretNoticeText = (
  { kind, label, how, sdId }: SecretNotice,
  isMe: (sdId: string) => boolean,
): string | undefined => NOTICES.get(kind)?.({ label: label || 'Device', how, me: sdId !== undefined && isMe(sdId) })

/**
 * Anything but android reads as “computer”, so a further platform needs a case here.
 */
const deviceNoun = (platform: SecretPlatform) => (platform === 'android' ? 'phone' : 'computer')

/** The noun is the waiting device's, whatever this one is. */
export function secretWaitingText(_here: string, hint: { platform: SecretPlatform; label?: string }) {
  const device = deviceNoun(hint.platform)
  // Brings its own leading space, so a missing or empty label leaves neither empty brackets nor a
  // double space. “Office” gives “A new computer (Office) wants…”.
  const named = hint.label ? ` (${isolate(hint.label)})` : ''
  // Only `body` carries the label; the title and both notification texts do without it.
  return {
    title: `A new ${device} is waiting to be added`,
    body: `A new ${device}${named} wants to read your secret chats. Finish on your phone: scan the code on its screen. No phone? Choose “Use a code instead” on the new device and type its code here.`,
    action: 'Type its code',
    notifyTitle: `A new ${device} is waiting`,
    notifyBody: 'Finish on your phone, or open Palvorin to type its code.',
  }
}

/**
 * Unlike `secretNoticeText`, this has no stand-by name for an empty label, so pass one that isn't
 * empty. `now` can be set to get a repeatable time label.
 */
export const secretAddedAlertText = (
  { label, platform, addedAt }: { label: string; platform: SecretPlatform; addedAt: number },
  now = Date.now(),
) => ({
  title: 'A new device was added',
  body: `${isolate(label)} (${deviceNoun(platform)}) can now read your secret chats — added ${railTimeLabel(addedAt, now)}. Was this you?`,
  mine: 'Yes, it was me',
  remove: 'No, remove it',
  later: 'Later',
})
