/*
 * Supplies the texts of a secret thread: its title, limits, setup, blocked composer, unreadable
 * messages, warnings and forwarding. `secretThreadText` starts from `SECRET_CHAT` and adds the
 * rest, so a key repeated below the spread would replace the shared one. Reasons reach it in two
 * ways: `block` accepts only known keys, while `row` takes any string and falls back to
 * `TAMPERED_LINE`.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { DISOWNED_LINE } from './history.ts'
import { SECRET_CHAT } from './names.ts'

/**
 * Also the answer for a failure that `rows` doesn't know, so an unknown reason reads as a failed
 * check and not as something harmless.
 */
export const TAMPERED_LINE = 'Signature check failed — this message may have been tampered with.'

/**
 * Ends both short lines in `limits`. The second paragraph of `limitsBody` discloses the same
 * things, so change them together.
 */
const STILL_SEES =
  'Palvorin still sees who you talk to and when, how long messages are, reactions, and when you read or type.'

/**
 * `newDevice` opens the fourth paragraph and is joined without a space, so it must be empty or end
 * with one.
 */
const limitsBody = (newDevice: string) => [
  'Secret chats are end-to-end encrypted: only your devices and theirs can read them. Palvorin’s server stores and delivers them but can’t read the text.',
  'It can still see who you talk to and when, how long messages are, reactions, and when you read or type.',
  'If someone tried to add a device to either account, your app would warn you. Compare safety numbers in person or on a call to be sure nobody was in the middle from the start, and again if one ever changes.',
  `${newDevice}Anyone who can use one of your unlocked devices can read the secret chats on it. Pictures and files can’t be sent here yet. Calls started here are ordinary calls. Bots can’t join a secret chat.`,
  'If either of you reports the chat, the messages the reporter chooses to include are shown to the admin.',
  'The app itself comes from Palvorin’s server, so it can only be as trustworthy as that server.',
]

const limits = (here: string) => ({
  title: 'About secret chats',
  showAgain: 'Read the limits',
  ok: 'Got it',
  more: 'More',
  dismiss: 'Dismiss',
  line: (name: string) => `Only you and ${isolate(name)} can read messages here. ${STILL_SEES}`,
  // Used before setup, so it says “once” where `line` states that only the two can read the
  // messages.
  lineNotSetUp: (name: string) =>
    `Once this ${here} is set up, only your devices and ${isolate(name)}’s can read messages here. ${STILL_SEES}`,
  body: limitsBody('A new device starts without your old secret messages. '),
  /** A version-2 account hands its history to a new device. */
  bodyV2: limitsBody(''),
})

const setup = (here: string) => ({
  checking: 'Checking your account…',
  settingUp: `Setting up secret chats on this ${here}…`,
  setUpTitle: `Set up secret chats on this ${here}`,
  approveTitle: `Approve this ${here} first`,
  displacedTitle: `This ${here} set its key aside`,
})

/**
 * The keys are also the type that `block` accepts, so adding a reason here is enough to allow it
 * there, and removing one makes the compiler point at its uses. `disowned` reuses the sentence
 * from the settings.
 */
const blocks = (here: string, name: string) => ({
  'not-enabled': 'Secret chats aren’t available right now.',
  'not-certified': `Set up secret chats on this ${here} first (Settings › Secret chats).`,
  disowned: DISOWNED_LINE,
  'not-claimed': 'Connecting…',
  'no-peer-identity': `${isolate(name)} hasn’t set up secret chats yet — they need the current app on a device that can keep keys.`,
  'peer-changed': `${isolate(name)}’s safety number changed. Review it before you send.`,
  'peer-tampered': `${isolate(name)}’s list of devices didn’t add up, so sending is blocked. Compare safety numbers in person to fix it.`,
  'peer-loading': `Checking ${isolate(name)}’s devices…`,
})

/**
 * A Map, so that a word such as “constructor” finds nothing and reaches the fallback in `row`.
 */
const rows = (here: string): ReadonlyMap<string, string> =>
  new Map(
    Object.entries({
      opening: 'Opening…',
      stale: 'Checking who sent this…',
      earlier: 'Sent before their safety number changed — this device can’t check it.',
      pending: 'Review their new safety number to read this.',
      untrusted: 'Their list of devices didn’t add up — this message isn’t shown.',
      forgotten: 'This device can’t check this message any more.',
      'not-for-device': `Not sent to this ${here} — it may be from before this ${here} was approved.`,
      'no-key': `This ${here} couldn’t open this message.`,
    }),
  )

/**
 * These accompany a message, whereas the texts in `rows` take the place of one. The 10 minutes in
 * `skew` are plain text and must match the limit that the check applies.
 */
const WARNING = {
  audience: 'Sent to a device that isn’t on either of your lists of devices.',
  skew: 'Its time and the server’s differ by more than 10 minutes.',
  equivocation: 'Two different versions of this message were seen.',
  'removed-device': 'Sent from a device that has since been removed from their list.',
  'split-view': 'This message names a list of devices that doesn’t match the one this device was shown.',
  downgrade: 'Sent in an older format than both of your devices use.',
}

/**
 * Exported on its own and also part of `secretThreadText`. Forwarding needs both people's consent,
 * so `theyAllow` and `theyDont` report only the other side's half.
 */
export const SECRET_FORWARDING = {
  label: 'Allow forwarding out',
  hint: 'Messages can be forwarded out of this chat only while you both allow it. Copying text still works either way.',
  theyAllow: (name: string) => `${isolate(name)} allows forwarding out.`,
  theyDont: (name: string) => `${isolate(name)} doesn’t allow forwarding out.`,
  confirmTitle: 'Forward out of a secret chat?',
  confirmBody: 'This makes a copy that is not secret.',
  confirmOk: 'Forward',
  // `on` is the new setting after the change, not the one before it.
  line: (who: string, on: boolean) =>
    on
      ? `${isolate(who)} allowed forwarding out of this chat.`
      : `${isolate(who)} stopped allowing forwarding out of this chat.`,
}

/** A secret thread, its row in the list and its composer. `here` is the word for this device, such as "computer". */
export const secretThreadText = (here: string) => ({
  ...SECRET_CHAT,
  title: (name: string) => `Secret chat with ${isolate(name)}`,
  // Says that the old keys vouched for the new ones, so use it only for a change where they did.
  vouchedChangeLine: (name: string) =>
    `${isolate(name)}’s keys changed. Their previous keys vouched for the new ones. Compare safety numbers again to verify.`,
  vouchedCompare: 'Compare numbers…',
  composerPlaceholder: 'Secret message',
  sentFrom: (label: string) => `Sent from ${isolate(label)}`,
  replyMissing: 'Original message isn’t on this device',
  forwardedFrom: (name: string) => `Forwarded from ${isolate(name)}`,
  forwardedTip: 'Where it came from is what the sender says — nobody checked it.',
  sendFailed: 'Couldn’t send this secret message.',
  editFailed: 'Couldn’t save this edit.',
  // The noun defaults to this device's word: with “computer”, no argument gives “before this
  // computer was approved”, and “phone” overrides it.
  olderNote: (noun = here) => `Messages from before this ${noun} was approved are on your other devices.`,
  limits: limits(here),
  setup: setup(here),
  // Builds the whole set for each call and picks one entry. It needs no fallback because the type
  // limits the key.
  block: (block: keyof ReturnType<typeof blocks>, name: string) => blocks(here, name)[block],
  // “stale” gives “Checking who sent this…”, while “ok”, which has no entry, gives
  // `TAMPERED_LINE`.
  row: (failure: string) => rows(here).get(failure) ?? TAMPERED_LINE,
  warning: WARNING,
  forwarding: SECRET_FORWARDING,
  unavailable: {
    attachments: 'Pictures and files can’t be sent in a secret chat yet.',
    long: 'Secret messages are limited to 2,000 characters for now.',
  },
})
