/*
 * Turns the codes for failed logins, failed signups and ended sessions into the sentences that the
 * person reads. The login table is also the source of the `LoginError` type and of the check that
 * admits a code, so a new row extends all three at once. Signup codes stay plain strings, and one
 * without a text of its own falls back to the general failure sentence.
 */
import { MAX_DISPLAY_NAME_LEN, MIN_DISPLAY_NAME_LEN, MIN_PASSWORD_LEN } from '../../../shared/limits.ts'
import type { SignOutReason } from '../../ground/gateway/connection-host.ts'

const LOGIN_ERROR_TEXT = {
  invalid: 'Enter your email and password.',
  'invalid-credentials': 'Wrong email or password.',
  'email-unverified': 'This account isn’t verified yet — open the link in the email we sent you, then sign in.',
  'account-suspended': 'This account is suspended. Contact the server admin.',
  'rate-limited': 'Too many attempts — wait a minute and try again.',
  network: 'Can’t reach the server. Check your connection (and the server URL).',
  'insecure-server': 'This server URL isn’t allowed — use wss:// (or ws:// on a local network).',
  failed: 'Something went wrong — try again.',
} as const

export type LoginError = keyof typeof LOGIN_ERROR_TEXT

/**
 * `Object.hasOwn` ignores inherited names. With `in`, a code such as `toString` would pass as a
 * login error and have no sentence.
 */
export const isLoginError = (code: string): code is LoginError => Object.hasOwn(LOGIN_ERROR_TEXT, code)

export const loginErrorMessage = (code: LoginError): string => LOGIN_ERROR_TEXT[code]

/**
 * Being a `Map`, it finds nothing for a code like `constructor`, which a plain object would
 * inherit. Both spellings of the insecure address are listed because `askSignup` passes codes on
 * as they came, whereas `loginErrorCode` folds the two into one.
 */
const SIGNUP_ERROR_TEXT = new Map(
  Object.entries({
    network: LOGIN_ERROR_TEXT.network,
    'insecure-server': LOGIN_ERROR_TEXT['insecure-server'],
    'insecure-server-url': LOGIN_ERROR_TEXT['insecure-server'],
    'rate-limited': LOGIN_ERROR_TEXT['rate-limited'],
    'email-taken': 'An account with that email already exists — sign in instead.',
    unauthorized: 'This version of the app can’t sign up on this server — update the app.',
    'invite-required': 'This server is invite-only — enter your invite code to sign up.',
    invalid: 'Please fill in every field.',
    'bad-name': `That display name won’t work — use ${MIN_DISPLAY_NAME_LEN}–${MAX_DISPLAY_NAME_LEN} characters (no “#”).`,
    'bad-email': 'That email address doesn’t look right.',
    'bad-password': `Password must be at least ${MIN_PASSWORD_LEN} characters.`,
    'invite-invalid': 'That invite code isn’t valid — check for typos.',
    'invite-used': 'That invite code has already been used.',
    'invite-expired': 'That invite code has expired — ask for a fresh one.',
    full: 'Palvorin is at capacity right now — signups are closed.',
    'name-full': 'That display name is over-subscribed — pick a different one.',
  }),
)

export const signupFailureText = (code: string): string => SIGNUP_ERROR_TEXT.get(code) ?? LOGIN_ERROR_TEXT.failed

/**
 * `satisfies` makes the compiler demand a sentence for every `SignOutReason`, so a new reason
 * can't go without one.
 */
export const SIGN_OUT_NOTICE = {
  expired: 'You were signed out because your session expired. Sign in again.',
  revoked: 'This device was signed out.',
  'auth-failed': 'You were signed out. Sign in again.',
} as const satisfies Record<SignOutReason, string>

export const NOT_REMEMBERED =
  'This device couldn’t store your sign-in safely, so you’ll have to sign in again after quitting Palvorin.'
