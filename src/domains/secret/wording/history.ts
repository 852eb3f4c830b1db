/*
 * Supplies the English texts for history and recovery: the recovery key, pairing a phone, a lost
 * device, restoring, and alerts. `secretHistoryText` puts them together for one device. Groups
 * that don't name the device are constants shared by every call, while `restore` is a function
 * because its sentences contain the device word. Names of devices go through `isolate` before they
 * enter a sentence. `DISOWNED_LINE` is exported for the thread's wording, so the settings and a
 * blocked composer say the same thing.
 */
import { isolate } from '../../../../shared/bidi.ts'

/**
 * Exported apart from `secretHistoryText` because neither variant names this device. The variants
 * differ in shape: `dropped` has no `add`, so narrow to `single` before reading it. The dismiss
 * label isn't here but in `nudge` of `secretHistoryText`.
 */
export const recoveryNudgeText = {
  single: {
    title: 'Only this device can read your secret chats',
    body: 'If you lose it, they are gone. Add a second device, or save a recovery key.',
    add: 'Add a second device',
    save: 'Save a recovery key',
  },
  dropped: {
    title: 'Your recovery key no longer works',
    body: 'Make a new one, so you can still restore your secret chats if you lose your devices.',
    save: 'Make a new recovery key',
  },
}

/**
 * Saving takes two steps: the key is shown, and it works only once the user confirms it. So there
 * are three outcomes to keep apart. `resultSaved` and `resultNotSaved` are definite, while
 * `pending` means that the server didn't answer and the key may still turn out to be saved.
 * `shown` speaks of a separate window with a Copy button, `shownPhone` of neither.
 */
const RECOVERY = {
  label: 'Recovery key',
  hint: 'With your password, a recovery key restores your secret chats on a new device if you lose every one you have. Only you have it.',
  save: 'Save a recovery key',
  replace: 'Make a new recovery key',
  remove: 'I lost my recovery key',
  shown:
    'Your recovery key is in the window that just opened (it has a Copy button). Write it down or save it in a password manager, then come back here.',
  pending:
    'That key isn’t confirmed yet — the server did not answer. Check again in a moment; if it never shows as saved, make a new one.',
  shownPhone: 'Write it down or save it in a password manager.',
  sheetTitle: 'Your recovery key',
  sheetBody:
    'Write it down, or keep it in a password manager, then tap “I saved it” — the key works only after that. With your password it restores your secret chats if you lose every device; anyone who has both can read them. It is shown only once.',
  qrLabel: 'Your recovery key as a QR code',
  copy: 'Copy',
  copied: 'Copied — cleared in a minute (clipboard history may keep it).',
  saved: 'I saved it',
  cancel: 'Cancel',
  resultSaved: 'Your recovery key is saved.',
  resultNotSaved: 'That key was not saved — it will not work. Make a new one.',
  resultRemoved: 'Your recovery key no longer works. Make a new one whenever you like.',
}

/**
 * `hint` and `scanHint` quote the label “Add your phone” that `pair` in `secretHistoryText` gives
 * the other device, so rename them together. `refused` is indexed by the reason for a refusal and
 * has no fallback text, unlike `alert`, so a new reason needs its own entry.
 */
const SCAN_PAIR = {
  label: 'Scan to pair',
  hint: 'Already have secret chats on another device? On it, choose “Add your phone” (Settings › Secret chats) and scan the code it shows.',
  title: 'Scan the pair code',
  scanHint: 'Settings › Secret chats › Add your phone',
  why: 'Palvorin uses the camera only to read the pair code on your other device.',
  back: 'Back',
  started: 'Paired — finish on your other device.',
  refused: {
    'not-this-account': 'That code is for another account. Scan one from a device signed in as you.',
    used: 'This code was already used by another device.',
    expired: 'That code has ended. Show a new one on your other device and scan it again.',
    'own-session': 'That code is this phone’s own. Scan it with another phone.',
    disabled: 'Pairing isn’t available right now.',
    unanswered: 'The server did not answer. Try again.',
    busy: 'Finish or cancel what this phone is doing first, then scan again.',
  },
}

/**
 * The promise is limited on purpose to what is new: `hint` and `result` say that removed devices
 * can read nothing new, and make no claim about messages they already had. Keep that limit when
 * rewording.
 */
const LOST = {
  label: 'Lost or stolen device',
  hint: 'Removes it and changes your keys, so it can read nothing new. Your other devices keep your history; your friends see a note that your keys changed.',
  button: 'A device was lost or stolen…',
  pick: 'Which devices are lost or stolen?',
  go: 'Remove and change keys',
  cancel: 'Cancel',
  result: 'Done — your keys changed. The removed devices can read nothing new.',
}

/**
 * Reached as `restore.removeOthers`, the question about the other devices of an account. It names
 * no device word, so it stays a constant outside `restore`.
 */
const REMOVE_OTHERS = {
  message: 'Remove your other devices?',
  detail: 'Remove them if you no longer have them — they are presumed lost. Keep them only if they are still yours.',
  remove: 'Remove them',
  keep: 'Keep them',
  // Each label is isolated on its own, before the join, so that a right-to-left name can't pull
  // the commas or its neighbours out of order. Two labels, Office and Laptop, give “…last updated:
  // Office, Laptop. If that…”. An empty list would leave nothing between the colon and the full
  // stop, so pass at least one label.
  notUsed: (labels: readonly string[]) =>
    `Not used since your recovery key was last updated: ${labels.map((label) => isolate(label)).join(', ')}. If that is not what you expect, remove them.`,
}

/**
 * Failures come in two groups, each indexed by its reason. `code` covers the key as typed and the
 * state of this device, and `walk` covers what the server returned compared with what the key
 * knows. `blob` stands outside both, since one sentence covers two cases: no key exists for the
 * account, or a different one was saved.
 */
const restore = (here: string) => ({
  label: 'Restore with recovery key',
  hint: `Lost every other device? Your recovery key brings your secret chats back on this ${here}.`,
  button: 'Restore with recovery key',
  // Both answers report success. `stale` adds that messages sent after the key was saved are
  // missing, so the user doesn't take the gap for a failure.
  result: (stale: boolean) =>
    stale
      ? 'Your secret chats are restored. Messages sent after you saved your recovery key could not come back.'
      : 'Your secret chats are restored.',
  blob: 'No recovery key works for this account, or that key is not the one saved.',
  sheet: {
    title: 'Restore with your recovery key',
    body: `Type the recovery key you saved, or scan its code. Your secret chats come back on this ${here}.`,
    label: 'Recovery key',
    ok: 'Restore',
    scan: 'Scan its code',
    scanHint: 'The code shown when you saved your recovery key',
    scanWhy: 'Palvorin uses the camera only to read your recovery key’s code.',
    back: 'Back',
  },
  removeOthers: REMOVE_OTHERS,
  code: {
    cancelled: '',
    state: `This ${here} can’t restore right now.`,
    chars: 'That is not a recovery key.',
    length: 'That recovery key is too short or too long.',
    checksum: 'That recovery key has a typo.',
    attempts: 'That recovery key was refused too many times. Check it and try again.',
  },
  walk: {
    rollback: 'The server sent an older copy of your secret chats than your recovery key knows. Nothing was changed.',
    'out-of-date': 'This recovery key is out of date — your keys changed after it was saved.',
    replaced: 'This recovery key was replaced or removed.',
    unanswered: 'The server did not answer. Try again.',
  },
})

/**
 * This alert asks a question, so it has `yes` and `no` where the others have a single `ok`. That
 * is why `alert` handles it before looking in `ALERTS`.
 */
const KEYS_CHANGED = {
  text: 'Your keys were changed on another device. Was this you?',
  yes: 'Yes, this was me',
  no: 'No, this wasn’t me',
}

/**
 * A Map rather than a plain object, because `alert` looks up any string: a kind such as
 * “constructor” would find an inherited member on an object, but misses here and gets the general
 * text.
 */
const ALERTS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    'recovery-dropped': 'Your recovery key no longer works — make a new one.',
    'failed-seal': 'Another device sent this device keys that do not open. Its history may not be readable here.',
    'publisher-bundle': 'A device that changed your keys did not pass on your earlier history.',
    evicted: 'Some earlier history was cleared from the server before this device saved it.',
    'shown-other-list': 'A friend was shown a different list of your devices than this one sees.',
    'peer-on-old-keys': 'A friend is still writing to your old keys after you changed them.',
    'unknown-own-aik': 'A friend wrote to keys of yours this device never had.',
    'own-head-differs': 'Another of your devices signed a list of your devices this one does not have.',
  }),
)

/**
 * `title` has no full stop and `body` ends with one. `DISOWNED_LINE` relies on this when it joins
 * them.
 */
const DISOWNED = {
  title: 'You said your keys were not changed by you',
  body: 'This device sends nothing under those keys. To take your secret chats back, reset your password and ask the Palvorin admin to clear them.',
  undo: 'I said No by mistake',
}

/**
 * Leaves out `undo`, which labels an action and has no place in a plain sentence.
 */
export const DISOWNED_LINE = `${DISOWNED.title}. ${DISOWNED.body}`

/** The settings on history and recovery. `here` is the word for this device, such as "computer". */
export const secretHistoryText = (here: string) => ({
  section: 'History and recovery',
  sectionHint: 'Keep your secret chat history readable on every device you add — and get it back if you lose them all.',
  alertsLabel: 'Things to check',
  nudge: { dismiss: 'Not now' },
  recovery: RECOVERY,
  pair: {
    label: 'Add your phone',
    hint: `For a phone already signed in to Palvorin: it scans a code from this ${here}.`,
    button: 'Add your phone',
    waiting: 'With your phone, scan the code in the window that just opened.',
  },
  scanPair: SCAN_PAIR,
  lost: LOST,
  restore: restore(here),
  disowned: DISOWNED,
  // Check for `yes` or `ok` on the result to tell the two shapes apart. “evicted” gives its own
  // text with `ok`, and a kind without an entry gives the general sentence with `ok`, so an alert
  // is shown even when its kind is new. `KEYS_CHANGED` is returned itself, not a copy, so don't
  // modify it.
  alert: (kind: string): typeof KEYS_CHANGED | { text: string; ok: string } =>
    kind === 'keys-changed'
      ? KEYS_CHANGED
      : { text: ALERTS.get(kind) ?? 'Something about your secret chats needs a look.', ok: 'OK' },
})
