// Signing up, in and out.

import { attemptLimit } from '../core/attempts.ts'
import { optional, text, textUpTo } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { json, OK, post, refusal } from '../core/http.ts'
import { hashPassword, passwordMatches } from '../core/secrets.ts'
import { accountByEmail, addAccount, freeNumber, normaliseEmail, selfOf } from './accounts.ts'
import { addLogin, endLogin, loginByToken } from './logins.ts'
import { sendVerification } from './mailed-links.ts'
import { displayNameOf, isEmail, isPassword } from './rules.ts'

interface Credentials {
  email: string
  password: string
}

/**
 * Every try that gets this far counts, right or wrong, under the normalised address, so other
 * spellings of it share one allowance.
 */
const loginAttempts = attemptLimit(10)

/**
 * The first check that fails decides the code the form gets, so their order matters when several
 * fields are wrong. Nothing is stored until the last one has passed.
 */
function signUp(ctx: Context, form: Credentials & { joinToken?: string; displayName: string }, url: URL) {
  const { email, password } = form
  const { joinToken, requireVerification } = ctx.settings
  // Where the settings hold no join token, this check is skipped.
  if (joinToken && form.joinToken !== joinToken) return refusal(401, 'unauthorized')
  const displayName = displayNameOf(form.displayName)
  if (!displayName) return refusal(400, 'bad-name')
  if (!isEmail(email.trim())) return refusal(400, 'bad-email')
  if (!isPassword(password)) return refusal(400, 'bad-password')
  if (accountByEmail(ctx, email)) return refusal(409, 'email-taken')
  // People may share a display name and are told apart by this number, as in `Dov rail#1234`.
  // Without a free number the name can't be given out again.
  const discriminator = freeNumber(ctx, displayName)
  if (!discriminator) return refusal(409, 'name-full')

  const account = addAccount(ctx, { displayName, discriminator, email, password, verified: !requireVerification })
  sendVerification(ctx, account, url) // the client says so, whether or not this service insists on it
  return OK
}

function logIn(ctx: Context, { email, password }: Credentials) {
  if (!email.trim() || !password) return refusal(400, 'invalid')
  if (!loginAttempts.allows(ctx, normaliseEmail(email))) return refusal(429, 'rate-limited')
  const account = accountByEmail(ctx, email)
  // An unknown address takes as long as a wrong password.
  if (!account) hashPassword(password, ctx.settings.passwordCost)
  if (!account || !passwordMatches(password, account.password)) return refusal(401, 'invalid-credentials')

  // The right password clears the count, also for an unverified account, so trying again while
  // waiting for the mail doesn't lock the person out.
  loginAttempts.forget(ctx, account.email)
  // Comes after the password check, so that someone who merely guesses at an address doesn't learn
  // that it has an unverified account.
  if (!account.verified) return refusal(403, 'email-unverified')
  return json({ token: addLogin(ctx, account.id).token, self: selfOf(ctx, account) })
}

function logOut(ctx: Context, { token }: { token: string }) {
  const login = loginByToken(ctx, token)
  // An unknown or already ended token gets the same OK, so a client may repeat its sign-out.
  if (login) endLogin(ctx, login.id)
  return OK
}

export const signIn: Domain = {
  routes: [
    post('/auth/signup', { joinToken: optional(text), displayName: text, email: text, password: text }, signUp),
    post('/auth/login', { email: textUpTo(1024), password: text }, logIn),
    post('/auth/logout', { token: text }, logOut),
  ],
}
