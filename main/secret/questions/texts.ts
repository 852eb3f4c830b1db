/*
 * Turns the facts of a question into the words of its dialog. One exported function picks a text
 * builder by the kind of request, and the builders share small helpers for device nouns, digit
 * groups and optional paragraphs. Nothing here keeps state or opens a window. The answer is later
 * recognised by comparing button labels, so the labels are part of the logic and not just wording.
 */
import { unreachable } from '../../../shared/unreachable.ts'
import type { NamedDevice, SecretConfirmRequest } from './requests.ts'

/**
 * The dialog code both draws this button and compares the pressed label with it, so no yes button
 * of a text that has numbers may carry the same words.
 */
export const SECRET_SHOW_NUMBERS = 'Show numbers'
/**
 * Used as the checkbox label and quoted in the paragraph that explains it, so the two can't drift
 * apart.
 */
const REMOVE_OTHERS = 'Remove your other devices'

export interface DialogText {
  message: string
  detail: string
  /** The label of the button that says yes. */
  ok: string
  /** The question with its full facts, behind "Show numbers". */
  numbers?: DialogText
  /**
   * The tick at the start. Its final state becomes removeOthers in the answer, and a text without
   * a checkbox answers true there.
   */
  checkbox?: { label: string; checked: boolean }
}

/**
 * The member of the union with this kind, so a builder sees just the facts of its own question.
 */
type Asked<Kind> = Extract<SecretConfirmRequest, { kind: Kind }>

/**
 * Every platform but "android" is called a computer, an unknown one too.
 */
const noun = (platform: string) => (platform === 'android' ? 'phone' : 'computer')
const digits = (groups: readonly string[]) => groups.join('  ')
/**
 * Drops false and empty texts before joining, so a condition can stand in the list as `condition
 * && text` without leaving a double gap.
 */
const paragraphs = (...texts: (string | false)[]) => texts.filter(Boolean).join('\n\n')
/**
 * With a quote mark, a phone and a computer read: "Pixie" (phone), "Desk" (computer). Without one
 * the labels stand bare.
 */
const listed = (devices: readonly NamedDevice[], quote = '') =>
  devices.map(({ label, platform }) => `${quote}${label}${quote} (${noun(platform)})`).join(', ')

const createText = (here: string): DialogText => ({
  message: `Set up secret chats on this ${here}?`,
  detail: `This ${here} becomes the first device that can read your secret chats. If you already use secret chats on another device, choose Cancel and approve this ${here} from that device instead.`,
  ok: 'Set up',
})

/**
 * The full question carries no numbers text of its own, so "Show numbers" leads one step further
 * and can't loop. An empty `own` leaves its paragraph out.
 */
function approveText({ label, platform, fingerprint, own, via }: Asked<'approve'>, here: string): DialogText {
  const full = {
    message: `Let "${label}" read your secret chats?`,
    detail: paragraphs(
      `Only approve this if you are setting up this ${noun(platform)} right now, and its screen shows these numbers:`,
      digits(fingerprint),
      own.length > 0 && `This ${here}'s own numbers, which the new device will ask you to check: ${digits(own)}`,
      'If the numbers differ, or you did not start this, choose Cancel.',
    ),
    ok: 'Approve',
  }
  // Only a scan gets the short question first, with the full one behind its extra button. For a
  // code, a link or a pair the person sees the numbers at once.
  if (via !== 'scan') return full
  return {
    message: `Add "${label}" (${noun(platform)}) to your secret chats?`,
    detail: `Only if that ${noun(platform)} is with you and you just scanned the code on its screen. It will be able to read your secret chats.`,
    ok: 'Add',
    numbers: full,
  }
}

const removeText = ({ label, platform }: NamedDevice): DialogText => ({
  message: `Remove "${label}" from your secret chats?`,
  detail: `That ${noun(platform)} will no longer be able to read new secret messages.`,
  ok: 'Remove',
})

/**
 * The lost devices are quoted in the title because they are what the yes removes; the kept ones
 * are listed for comparison.
 */
const lostText = ({ lost, kept }: Asked<'lost'>): DialogText => ({
  message: `Remove ${listed(lost, '"')} and change your keys?`,
  detail: paragraphs(
    `These keep your new keys: ${listed(kept)}.`,
    'Every other device loses access to new secret messages. Your friends will see a note that your keys changed; your earlier secret messages stay readable on the devices you keep.',
  ),
  ok: 'Remove and change keys',
})

/**
 * A replacement needs the extra warning, since the yes also ends the old key.
 */
const recoverySaveText = (replace: boolean): DialogText => ({
  message: replace ? 'Use this new recovery key?' : 'Save this recovery key?',
  detail: `${replace ? 'Your old recovery key stops working. ' : ''}Only if you wrote it down or saved it in a password manager. With your password, it can bring back — and read — all your secret chats.`,
  ok: 'Save it',
})

const RECOVERY_REMOVE_TEXT: DialogText = {
  message: 'Remove your recovery key?',
  detail: 'It stops working at once. You can make a new one at any time.',
  ok: 'Remove',
}

/**
 * Expects at least one label. One gives "A has not been used" and "remove it", two give "A, B have
 * not been used" and "remove them".
 */
function unusedDevicesText(labels: readonly string[]): string {
  const [verb, pronoun] = labels.length === 1 ? ['has', 'it'] : ['have', 'them']
  return `If you keep your other devices: ${labels.join(', ')} ${verb} not been used since your recovery key was last updated. If that is not what you expect, remove ${pronoun}.`
}

/**
 * The first paragraph and the checkbox depend on the same test, so the text mentions the tick only
 * when there is one. With no other devices the spread adds nothing, and a yes then answers
 * removeOthers: true. The box starts ticked, so keeping the other devices takes a deliberate step.
 */
const restoreText = ({ label, others, stale, oldClaims }: Asked<'restore'>): DialogText => ({
  message: `Restore your secret chats on ${label}? This uses your recovery key.`,
  detail: paragraphs(
    others.length > 0
      ? `Your other devices: ${listed(others)}. Leave "${REMOVE_OTHERS}" ticked if you no longer have them.`
      : 'No other device can read your secret chats now.',
    stale && 'Messages sent after you saved this recovery key can only come back from another device you keep.',
    oldClaims.length > 0 && unusedDevicesText(oldClaims),
  ),
  ok: 'Restore',
  ...(others.length > 0 && { checkbox: { label: REMOVE_OTHERS, checked: true } }),
})

/**
 * The two cases differ in effect, not just in tone: a certified reset cuts off the other devices,
 * while an uncertified one waits and can be stopped from them.
 */
const resetText = (certified: boolean, here: string): DialogText => ({
  message: certified ? 'Start your secret chats fresh?' : `Start your secret chats fresh from this ${here}?`,
  detail: certified
    ? 'Every other device loses access and must be approved again, and your contacts will see that your safety number changed.'
    : 'This waits 3 days, and any device that still has your secret chats can stop it. Your contacts will see that your safety number changed.',
  ok: 'Start fresh',
})

const leaveText = (lastDevice: boolean, here: string): DialogText => ({
  message: `Remove this ${here} from your secret chats?`,
  detail: lastDevice
    ? 'This is the only device that can read your secret chats. Afterwards they can only be started fresh, and your contacts will see that your safety number changed.'
    : `This ${here} will no longer be able to read new secret messages. Your other devices keep them.`,
  ok: 'Remove',
})

/**
 * For the sole device the warning must say that the earlier messages are lost for everyone, as no
 * other device holds the keys.
 */
const wipeText = (sole: boolean, here: string): DialogText => ({
  message: `Forget your secret chats on this ${here}?`,
  detail: sole
    ? 'This is the only device that has your secret chats. If you forget them, nobody can read your earlier secret messages any more, your secret chats can only be started fresh, and your friends will see your safety number change. This cannot be undone.'
    : 'Its secret-chats keys are deleted. This cannot be undone.',
  ok: 'Forget',
})

/**
 * Shared by verify, accept and repin, so that the instruction to compare reads the same wherever a
 * safety number is confirmed.
 */
const compareDetail = (safety: readonly string[], unvouched = false) =>
  paragraphs(
    'Only continue if you compared this safety number with them in person (or on a call you trust), and every group matches:',
    digits(safety),
    unvouched && 'Their old identity did not vouch for this change.',
    'If anything differs, choose Cancel.',
  )

/**
 * A missing `scanned` counts as not scanned, and the person is then asked to compare every group
 * by hand.
 */
const verifyText = ({ safety, scanned }: Asked<'verify'>): DialogText => ({
  message: 'Mark this contact as verified?',
  detail: scanned
    ? paragraphs(
        'The code you scanned matches. Only continue if you scanned it on their own device, with them, just now. Their safety number:',
        digits(safety),
      )
    : compareDetail(safety),
  ok: 'Verified',
})

/**
 * Only an explicit false adds the warning. A missing `linked` means that nothing is known about
 * it, and the text stays silent.
 */
const acceptText = ({ safety, linked }: Asked<'accept'>): DialogText => ({
  message: 'Accept this contact’s new safety number?',
  detail: compareDetail(safety, linked === false),
  ok: 'Accept',
})

/** `here` is the noun for this device. */
export function secretConfirmText(request: Exclude<SecretConfirmRequest, { kind: 'join' }>, here: string): DialogText {
  // A join is excluded by the parameter type, since it is asked in a window of its own and not in
  // a message box.
  switch (request.kind) {
    case 'create':
      return createText(here)
    case 'approve':
      return approveText(request, here)
    case 'remove':
      return removeText(request)
    case 'lost':
      return lostText(request)
    case 'recovery-save':
      return recoverySaveText(request.replace)
    case 'recovery-remove':
      return RECOVERY_REMOVE_TEXT
    case 'restore':
      return restoreText(request)
    case 'reset':
      return resetText(request.certified, here)
    case 'leave':
      return leaveText(request.lastDevice, here)
    case 'wipe':
      return wipeText(request.sole, here)
    case 'verify':
      return verifyText(request)
    case 'accept':
      return acceptText(request)
    case 'repin':
      return { message: 'Trust this contact again?', detail: compareDetail(request.safety), ok: 'Trust again' }
    // No kind is left for `request` here, so one added to the union without a case above ends up
    // on this line.
    default:
      return unreachable(request)
  }
}

/**
 * Stands outside the switch because it has no request and no facts to show.
 */
export const secretKeysChangedYesText = (): DialogText => ({
  message: 'Did you change your keys on another device?',
  detail:
    'Only say yes if you did this yourself, on one of your own devices. This device will then send secret messages again before its new keys arrive.',
  ok: 'Yes, this was me',
})
