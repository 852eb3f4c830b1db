/*
 * Turns what is known about a contact's identity into the label, detail, tone and action for their
 * safety number, and supplies the texts for comparing codes in person. The contact's state picks
 * an entry from a table, and that entry reads only the flags that refine it. The table's type
 * requires an entry for every state, so a new state won't compile until it has a text.
 */
import { isolate } from '../../../../shared/bidi.ts'
import type { SecretContactEntry } from '../identity/state.ts'

/**
 * The flags refine a state and never override it: verified and vouched count only under ok, linked
 * only under changed, forked only under tampered. A contact with state changed and verified true
 * still gets the warning.
 */
interface SecretContactStanding extends Pick<SecretContactEntry, 'state' | 'reason'> {
  verified?: boolean
  /** Their previous keys signed the change. */
  vouched?: boolean
  /** Only false means that their old identity did not vouch for the new one. */
  linked?: boolean
  forked?: boolean
}

export interface SecretContactText {
  label: string
  detail: string
  tone?: 'warn' | 'error'
  action?: { kind: 'verify' | 'unverify' | 'accept' | 'repin'; label: string }
}

/**
 * Undefined is allowed as a key so that a refusal without a reason can be looked up directly. It
 * finds nothing and gets the friends-only sentence, as does an unknown reason.
 */
const REFUSED: ReadonlyMap<string | undefined, string> = new Map([
  ['disabled', 'Secret chats are switched off on this server.'],
  ['rate-limited', 'Too many lookups for now — try again later.'],
  ['needs-update', 'Update Palvorin to keep seeing their safety number.'],
])

/**
 * Carries neither tone nor action, since without a number there is nothing to compare.
 */
const noNumber = (detail: string): SecretContactText => ({ label: 'Safety number', detail })

const VERIFIED: SecretContactText = {
  label: 'Safety number verified',
  detail: 'You compared safety numbers with them.',
  action: { kind: 'unverify', label: 'Unverify' },
}

/**
 * Has no action, unlike TAMPERED, which offers to pin the contact again. Adding one here would
 * contradict the detail text.
 */
const FORKED: SecretContactText = {
  label: 'Safety number can’t be trusted',
  detail: 'The server showed two different versions of their identity. This can’t be trusted again from here.',
  tone: 'error',
}

const TAMPERED: SecretContactText = {
  label: 'Safety number can’t be trusted',
  detail:
    'The server sent their identity in a way an honest server can’t. Compare numbers with them in person, then trust them again.',
  tone: 'error',
  action: { kind: 'repin', label: 'Trust again…' },
}

const BY_STATE: Record<SecretContactEntry['state'], (contact: SecretContactStanding) => SecretContactText> = {
  loading: () => noNumber('Checking…'),
  none: () => noNumber('They haven’t set up secret chats yet.'),
  refused: ({ reason }) => noNumber(REFUSED.get(reason) ?? 'Only friends can see each other’s safety numbers.'),
  // A vouched key change alters only the detail. The label stays at not verified and the action at
  // verify, because the signature of the old keys doesn't replace a comparison by the person.
  ok: ({ verified, vouched }) =>
    verified
      ? VERIFIED
      : {
          label: 'Safety number not verified',
          detail: vouched
            ? 'Their keys changed. Their previous keys vouched for the new ones. Compare safety numbers again to verify.'
            : 'Compare it with them in person, or on a call you trust.',
          action: { kind: 'verify', label: 'Compare numbers…' },
        },
  changed: ({ linked }) => ({
    label: 'Safety number changed',
    detail:
      linked === false
        ? 'Their secret chats were started fresh, and their old identity did not vouch for it. Compare the new number before you trust it.'
        : 'They started their secret chats fresh from one of their devices. Compare the new number.',
    tone: 'warn',
    action: { kind: 'accept', label: 'Compare new number…' },
  }),
  tampered: ({ forked }) => (forked ? FORKED : TAMPERED),
}

export const secretContactText = (contact: SecretContactStanding): SecretContactText => BY_STATE[contact.state](contact)

/**
 * The name is isolated wherever it appears, so that right-to-left characters in it can't reorder
 * the sentence around it. A new text with the name needs the same.
 */
export const secretVerifyText = (_here: string, name: string) => ({
  open: 'Verify in person…',
  title: `Verify ${isolate(name)} in person`,
  show: `Together with ${isolate(name)}: let THEIR phone scan this code (their profile › Verify in person › Scan their code). Not your own phone: it would match too.`,
  yourCode: 'Your code for them',
  scan: 'Scan their code',
  scanHint: `${isolate(name)}’s profile › Verify in person`,
  scanWhy: 'Palvorin uses the camera only to read the code on their screen.',
  compare: 'Compare numbers instead…',
  mismatch: `That code doesn’t match. Make sure it’s ${isolate(name)}’s code, shown in Palvorin on their own device, while you’re together. If it still doesn’t match, someone may be between you — don’t trust this chat.`,
  verified: `${isolate(name)} is verified.`,
  unavailable: 'Nothing to compare yet: their identity changed or couldn’t be checked. Sort that out first.',
  close: 'Done',
})
