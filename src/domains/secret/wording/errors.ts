/*
 * Turns failures into sentences for the person, along two paths. Short refusal codes are looked up
 * exactly, while vault errors arrive as free text and are searched for known patterns. Both paths
 * end in a general sentence, so an unknown code or raw message is never shown.
 */
import { SECRET_MAX_DEVICES } from '../../../../shared/secret/limits.ts'
import { DISOWNED_LINE } from './history.ts'

/**
 * A Map finds only its own entries. With a plain object, a reason such as "constructor" would
 * return an inherited member instead of falling through to the general sentence.
 */
const REFUSALS: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({
    declined: 'Cancelled.',
    disowned: DISOWNED_LINE,
    unanswered: 'No answer from the server yet — check your connection. Nothing was lost.',
    disabled: 'Secret chats are switched off on this server.',
    'rate-limited': 'Too many changes for now — try again later.',
    stale: 'Another device changed your devices at the same moment — try again.',
    exists: 'Secret chats are already set up on your account. Approve this device from one of your others.',
    'no-identity': 'Secret chats aren’t set up on your account yet.',
    'not-claimed': 'This device isn’t approved for your secret chats.',
    pending: 'A request to start fresh is already waiting.',
    'known-device': 'This device was part of your secret chats before. Approve it again from one of your others.',
    'no-room': `You have the most devices secret chats allow (${SECRET_MAX_DEVICES}). Restore again and let it remove your other devices, or remove one of them first.`,
  }),
)

/**
 * A missing reason and codes without an entry, such as "invalid", get the general sentence.
 */
export const secretRefusalText = (reason?: string): string => REFUSALS.get(reason) ?? 'That didn’t work. Try again.'

/** The bridge wraps the vault's error in a longer message. The first pattern that occurs in it decides. */
const HOST_ERRORS: readonly [RegExp, string][] = [
  [
    /displaced/,
    'This device set its key aside after a change it couldn’t check. Approve it again from another device, or remove secret chats from it first.',
  ],
  [
    /remembered login/,
    'Secret chats on this computer need “Keep me signed in”. Sign out, then sign in again with it ticked.',
  ],
  [
    /another login|not this login/,
    'Secret chats belong to the account that signed in first on this computer. Restart Palvorin to switch.',
  ],
  [
    /not an approval code|approval QR/,
    'That isn’t a valid approval code for your account. Check it on the new device and try again.',
  ],
  [/keys disowned/, DISOWNED_LINE],
  [/run timed out|no run/, 'That approval ran out of time. Start it again.'],
  [/screen share live/, 'Stop sharing your screen first, then try again — or use a code instead.'],
  [/keystore|SecureStore/i, 'This phone’s secure storage can’t be read right now. Unlock the phone and try again.'],
]

/**
 * Order matters when a message fits several patterns: one with both "displaced" and "keystore"
 * gets the text for "displaced". The patterns must stay without the global flag, since test would
 * then remember its position between calls and could miss a match.
 */
export const secretHostErrorText = (message: string): string =>
  HOST_ERRORS.find(([pattern]) => pattern.test(message))?.[1] ??
  'Secret chats can’t open their keys on this device right now.'
