/*
 * Holds the wording of the three code windows and the messages for a recovery code that was turned
 * down. The join text is built for each request, because it carries the approving device's numbers
 * and sometimes a takeover warning; the others are constants. The QR window picks from its text by
 * state: `answered` replaces `body` after a reply, `copied` replaces `copy` after a copy, and
 * `expired` stands alone at the end.
 */
import type { SecretJoinText } from '../../../shared/code-windows.ts'

/**
 * The numbers are copied, so later changes to the request's array don't reach the text. Without a
 * takeover the line is an empty string, not a missing field.
 */
export const secretJoinWindowText = (request: { approver: readonly string[]; takeover?: boolean }): SecretJoinText => ({
  windowTitle: 'Finish setting up secret chats',
  title: 'Do the numbers match?',
  lead: 'The device approving this computer shows its numbers under the approval. Check that they are exactly these:',
  digits: [...request.approver],
  takeover: request.takeover
    ? 'This replaces this computer’s current secret-chats keys, which it stopped trusting.'
    : '',
  foot: 'Finish only if they match. If they don’t, or you aren’t approving this computer from another device right now, choose Cancel.',
  cancel: 'Cancel',
  ok: 'Finish',
})

export interface QrWindowText {
  title: string
  body: string
  /** Labels this device's numbers. */
  own: string
  hidden: string
  expired: string
  /** Replaces `body` once a device has answered the code. */
  answered?: string
  /**
   * This label and the next are used only when a recovery code is shown. One that is missing
   * becomes an empty label.
   */
  copy?: string
  copied?: string
}

const OWN_NUMBERS = 'This computer’s numbers:'
const HIDDEN = 'Hidden from screen shares and screenshots.'

export const SECRET_QR_WINDOW_TEXT: QrWindowText = {
  title: 'Finish on your phone',
  body: 'On your phone, open Palvorin and tap “A new computer is waiting” — or go to You › Secret chats › Approve a new device — then scan this code.',
  own: OWN_NUMBERS,
  hidden: HIDDEN,
  expired: 'This code has ended. To try again, choose “Finish on your phone” in Palvorin.',
  answered:
    'A device answered this code. Tap Add on your phone, then confirm here once. If you didn’t just scan it with your phone, choose Cancel when this computer asks.',
}

/**
 * Has no `answered` text, so the body stays the same after a device replies.
 */
export const SECRET_PAIR_QR_WINDOW_TEXT: QrWindowText = {
  title: 'Add your phone',
  body: 'On your phone — signed in to Palvorin — go to You › Secret chats › Scan to pair, and scan this code.',
  own: OWN_NUMBERS,
  hidden: HIDDEN,
  expired: 'This code has ended. To try again, choose “Add your phone” in Palvorin.',
}

export const SECRET_RECOVERY_WINDOW_TEXT: QrWindowText = {
  title: 'Your recovery key',
  body: 'Write it down, or keep it in a password manager, then choose “I saved it” in Palvorin — the key works only after that. With your password it restores your secret chats if you lose every device; anyone who has both can read them. It is shown only once.',
  own: '',
  hidden: HIDDEN,
  expired: 'This recovery key is no longer shown. If you did not save it, make a new one.',
  copy: 'Copy',
  copied: 'Copied — cleared in a minute (clipboard history may keep it)',
}

/**
 * All of this goes to the page, and `title` also names the window itself.
 */
export const SECRET_RESTORE_WINDOW_TEXT = {
  title: 'Restore with your recovery key',
  body: 'Type or paste the recovery key you saved. Your secret chats come back on this computer.',
  label: 'Recovery key',
  ok: 'Restore',
  cancel: 'Cancel',
}

export const SECRET_RESTORE_CODE_ERROR = {
  chars: 'That is not a recovery key — it has letters a recovery key never uses.',
  length: 'That recovery key is too short or too long. Check it and try again.',
  checksum: 'That recovery key has a typo. Check it and try again.',
}
