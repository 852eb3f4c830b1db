// The main process makes these requests, so that no token reaches the page. Here its answers become outcomes.
import type { Bridge } from '../../../bridge/api.ts'
import type { HttpResult, LoginPayload, LoginResult, SignupPayload } from '../../../bridge/records.ts'
import { type UserRecord, userRecord } from '../../../shared/frames/friends.ts'
import { UNSOUND } from '../../../shared/frames/readers.ts'
import { isRecord } from '../../../shared/json.ts'
import { JOIN_TOKEN } from '../../../shared/server.ts'
import { isLoginError, type LoginError } from './texts.ts'

/**
 * The success fields sit beside `ok`, not under a key of their own, so checking `ok` lets the
 * compiler reach `self` or `error` directly.
 */
export type Outcome<Error, Success = unknown> = ({ ok: true } & Success) | { ok: false; error: Error }

type EmailLinkOutcome = Outcome<'network' | 'rate-limited' | 'failed'>

export type LoginOutcome = Outcome<LoginError, { self: UserRecord; remembered: boolean }>

/**
 * Status 0 is no HTTP status, so it can mark a request that got no answer. `remembered` is left
 * out, which makes `askLogin` report that no token was kept.
 */
const UNANSWERED: LoginResult = { status: 0, body: { error: 'network' } }
const TOO_MANY_REQUESTS = 429

/**
 * A missing bridge and a rejected request both end as `UNANSWERED`, so callers read a status and
 * need no `catch` of their own.
 */
async function ask(request: (auth: Bridge['auth']) => Promise<LoginResult>): Promise<LoginResult> {
  try {
    return window.palvorin ? await request(window.palvorin.auth) : UNANSWERED
  } catch (error) {
    console.warn('[auth] a request failed', error)
    return UNANSWERED
  }
}

const errorOf = ({ body }: HttpResult): string => (isRecord(body) && typeof body.error === 'string' ? body.error : '')

/**
 * The order decides. An address refusal is tested first, because with status 0 it would otherwise
 * read as `network`. A known code then beats the status: 401 with `invalid-credentials` keeps that
 * code, while 429 with an unknown code becomes `rate-limited` and 500 with one becomes `failed`.
 */
function loginErrorCode(status: number, code: string): LoginError {
  if (code === 'insecure-server-url' || code === 'insecure-server') return 'insecure-server'
  if (status === 0) return 'network'
  if (isLoginError(code)) return code
  return status === TOO_MANY_REQUESTS ? 'rate-limited' : 'failed'
}

/**
 * Only the status counts here, so any 2xx is a success and an error code in the body is ignored.
 */
function emailLinkOutcome({ status }: HttpResult): EmailLinkOutcome {
  if (status >= 200 && status < 300) return { ok: true }
  if (status === 0) return { ok: false, error: 'network' }
  return { ok: false, error: status === TOO_MANY_REQUESTS ? 'rate-limited' : 'failed' }
}

interface LoginAnswer {
  outcome: LoginOutcome
  /** The main process has kept a token, whatever the page makes of the account. */
  tokenKept: boolean
}

export async function askLogin(serverUrl: string, credentials: LoginPayload, remember: boolean): Promise<LoginAnswer> {
  const answer = await ask((auth) => auth.login(serverUrl, credentials, remember))
  const { status, body, remembered } = answer
  // Both `true` and `false` mean that a token was kept. Only a missing field means that there is
  // none.
  const tokenKept = remembered !== undefined
  const self = status === 200 && isRecord(body) ? userRecord(body.self) : UNSOUND
  // A 200 answer with an unsound account and no known error code ends here as `failed`.
  // `tokenKept` can still be true then, which tells the caller that there is a login to sign out.
  if (self === UNSOUND) return { outcome: { ok: false, error: loginErrorCode(status, errorOf(answer)) }, tokenKept }
  return { outcome: { ok: true, self, remembered: remembered === true }, tokenKept }
}

export async function askSignup(serverUrl: string, typed: Omit<SignupPayload, 'joinToken'>): Promise<Outcome<string>> {
  // An invite code of blanks only becomes `undefined`, so it counts as not given.
  const payload = { ...typed, joinToken: JOIN_TOKEN, inviteCode: typed.inviteCode?.trim() || undefined }
  const answer = await ask((auth) => auth.signup(serverUrl, payload))
  return answer.status === 200 ? { ok: true } : { ok: false, error: errorOf(answer) || 'failed' }
}

export const askResetLink = async (serverUrl: string, email: string): Promise<EmailLinkOutcome> =>
  emailLinkOutcome(await ask((auth) => auth.requestReset(serverUrl, email)))

export const askVerifyLink = async (serverUrl: string, email: string): Promise<EmailLinkOutcome> =>
  emailLinkOutcome(await ask((auth) => auth.requestVerify(serverUrl, email)))
