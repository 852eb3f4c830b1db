// Signing in elsewhere from a signed-in client: on a phone by a one-time code, or in the developer portal.
import { text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { get, json, post, refusal } from '../core/http.ts'
import { page } from '../core/page.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import { transientTable } from '../store/table.ts'
import { addLogin, hasExpired, loginByToken, logins } from './logins.ts'

const CODE_LIFE_MS = 2 * 60_000
const NOT_AUTHENTICATED = refusal(401, 'not-authenticated')

/** By the id of the login that asked, so a new code replaces the one before. */
const linkCodes = transientTable<{ codeHash: string; expiresAt: number; redeemedAs?: string }>()

function liveLogin(ctx: Context, token: string) {
  const login = loginByToken(ctx, token)
  return login && !hasExpired(ctx, login) ? login : undefined
}

function newLink(ctx: Context, { token }: { token: string }) {
  const login = liveLogin(ctx, token)
  if (!login) return NOT_AUTHENTICATED
  const code = newToken()
  const expiresAt = ctx.clock.now() + CODE_LIFE_MS
  linkCodes(ctx).set(login.id, { codeHash: hashToken(code), expiresAt })
  return json({ code, expiresAt })
}

function linkStatus(ctx: Context, { token, code }: { token: string; code: string }) {
  const login = liveLogin(ctx, token)
  if (!login) return NOT_AUTHENTICATED
  const link = linkCodes(ctx).get(login.id)
  if (link?.codeHash !== hashToken(code)) return json({ status: 'expired' })
  if (link.redeemedAs) return json({ status: 'redeemed', sessionId: link.redeemedAs })
  return json({ status: link.expiresAt > ctx.clock.now() ? 'pending' : 'expired' })
}

/** What a phone does with the code it scanned. */
export function redeemLinkCode(ctx: Context, code: string): { token: string; sessionId: string } | undefined {
  const [askerId = '', link] = [...linkCodes(ctx)].find(([, each]) => each.codeHash === hashToken(code)) ?? []
  const asker = logins(ctx).get(askerId)
  if (!asker || !link || link.redeemedAs || link.expiresAt <= ctx.clock.now()) return undefined
  const phone = addLogin(ctx, asker.userId, 'android')
  link.redeemedAs = phone.sessionId
  return phone
}

export const handOff: Domain = {
  routes: [
    post('/auth/link/new', { token: text }, newLink),
    post('/auth/link/status', { token: text, code: text }, linkStatus),
    post('/auth/portal/new', { token: text }, (ctx, { token }, url) =>
      liveLogin(ctx, token) ? json({ url: `${url.origin}/developer/` }) : NOT_AUTHENTICATED,
    ),
    get('/developer/', () => page('Developer portal', '<p>The local service has no developer portal.</p>')),
  ],
}
