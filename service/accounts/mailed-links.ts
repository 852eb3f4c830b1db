// Mailed links: verifying an address, and choosing a new password.
import { MIN_PASSWORD_LEN } from '../../shared/limits.ts'
import { attemptLimit } from '../core/attempts.ts'
import { text, textUpTo } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { get, OK, post, type Request, refusal } from '../core/http.ts'
import { escapeHtml, page } from '../core/page.ts'
import { hashPassword, hashToken, newToken } from '../core/secrets.ts'
import { storedTable } from '../store/table.ts'
import { type Account, accountByEmail, accountOf, normaliseEmail, updateAccount } from './accounts.ts'
import { lockOthersOut } from './logins.ts'
import { sendMail } from './mailbox.ts'
import { isPassword } from './rules.ts'

/**
 * A key is also part of the paths `/auth/request-…` and `/auth/…` and of the row key in `links`.
 * The routes `/auth/verify` and `/auth/reset` below are written out, so a renamed key must be
 * changed there too, and rows stored under the old one would no longer match.
 */
const PURPOSES = {
  verify: { subject: 'Verify your email', lifeMs: 24 * 3_600_000 },
  reset: { subject: 'Reset your password', lifeMs: 3_600_000 },
} as const

type Purpose = keyof typeof PURPOSES

/** One for each person and purpose: a new link replaces the one before. */
const links = storedTable<{ userId: string; purpose: Purpose; tokenHash: string; expiresAt: number }>('mailed-links')
/**
 * One counter serves both request routes, so asking for a verification link and for a reset link
 * draw on the same allowance of an address.
 */
const mailRequests = attemptLimit(5)

/**
 * An unknown, replaced, spent or expired token gets this same page, so the answer doesn't tell
 * which of these it was.
 */
const DEAD_LINK = page('This link no longer works', '<p>Ask for a new one in Palvorin.</p>', 410)

function mailLink(ctx: Context, { id: userId, email }: Account, purpose: Purpose, url: URL) {
  const { subject, lifeMs } = PURPOSES[purpose]
  const token = newToken()
  const expiresAt = ctx.clock.now() + lifeMs
  // Just the hash is stored, so the stored rows can't be turned back into working links. Writing
  // to the same key drops the previous hash, which is what ends an older link.
  links(ctx).set(`${userId}:${purpose}`, { userId, purpose, tokenHash: hashToken(token), expiresAt })
  sendMail(ctx, { to: email, subject, link: `${url.origin}/auth/${purpose}?token=${token}` })
}

export const sendVerification = (ctx: Context, account: Account, url: URL): void =>
  mailLink(ctx, account, 'verify', url)

/**
 * The token doesn't name its account, so the rows are searched by hash. Comparing the purpose as
 * well keeps a verification link from changing a password. A link is dead at the very moment of
 * `expiresAt`: a reset link made at 0 works at 3,599,999 and fails at 3,600,000. Nothing is
 * deleted here; a caller that wants a link to work once must do that itself.
 */
function accountByLink(ctx: Context, purpose: Purpose, token: string): Account | undefined {
  const tokenHash = hashToken(token)
  const link = [...links(ctx).values()].find((each) => each.purpose === purpose && each.tokenHash === tokenHash)
  return link && link.expiresAt > ctx.clock.now() ? accountOf(ctx, link.userId) : undefined
}

/** The answer never tells whether the address has an account. */
const requestRoute = (purpose: Purpose) =>
  post(`/auth/request-${purpose}`, { email: textUpTo(1024) }, (ctx, { email }, url) => {
    // Counted before the account is looked up, so a 429 says nothing about whether there is one.
    if (!mailRequests.allows(ctx, normaliseEmail(email))) return refusal(429, 'rate-limited')
    const account = accountByEmail(ctx, email)
    if (account && (purpose === 'reset' || !account.verified)) mailLink(ctx, account, purpose, url)
    return OK
  })

const tokenIn = ({ url }: Request) => url.searchParams.get('token') ?? ''

function verify(ctx: Context, request: Request) {
  const account = accountByLink(ctx, 'verify', tokenIn(request))
  if (!account) return DEAD_LINK
  // The row stays, so opening the link again before it expires shows the same page.
  updateAccount(ctx, account.id, { verified: true })
  return page('Your email is verified', '<p>You can sign in now.</p>')
}

const resetForm = (token: string, status = 200) =>
  page(
    'Choose a new password',
    `<form method="post" action="/auth/reset"><input type="hidden" name="token" value="${escapeHtml(token)}">
<p><label>New password, at least ${MIN_PASSWORD_LEN} characters<br>
<input type="password" name="password" minlength="${MIN_PASSWORD_LEN}" autocomplete="new-password" required autofocus>
</label></p><button>Save password</button></form>`,
    status,
  )

function resetPassword(ctx: Context, { token, password }: { token: string; password: string }) {
  const account = accountByLink(ctx, 'reset', token)
  if (!account) return DEAD_LINK
  // Checked before the link is deleted: a password that is too short brings the form back with the
  // same token, and the person can try again.
  if (!isPassword(password)) return resetForm(token, 400)
  links(ctx).delete(`${account.id}:reset`)
  // Whoever holds this link has read the mail sent to the address, so the address counts as
  // verified too.
  updateAccount(ctx, account.id, { password: hashPassword(password, ctx.settings.passwordCost), verified: true })
  // No login is named as the one to keep, unlike in `session-revoke-others`, so the person has to
  // sign in again everywhere.
  lockOthersOut(ctx, account.id)
  return page('Your password is changed', '<p>All your devices were signed out. Sign in with the new password.</p>')
}

export const mailedLinks: Domain = {
  routes: [
    requestRoute('verify'),
    requestRoute('reset'),
    get('/auth/verify', verify),
    get('/auth/reset', (ctx, request) =>
      accountByLink(ctx, 'reset', tokenIn(request)) ? resetForm(tokenIn(request)) : DEAD_LINK,
    ),
    post('/auth/reset', { token: text, password: text }, resetPassword),
  ],
}
