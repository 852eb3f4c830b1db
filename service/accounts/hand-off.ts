// Signing a phone in from a signed-in client, by a one-time code.
import { text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { json, post, refusal } from '../core/http.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import { transientTable } from '../store/table.ts'
import { addLogin, hasExpired, loginByToken, logins } from './logins.ts'

const CODE_LIFE_MS = 60_000
const MAX_CODES_PER_LOGIN = 4
const NOT_AUTHENTICATED = refusal(401, 'not-authenticated')

interface LinkCode {
  /**
   * Only the hash is kept; the code itself leaves in the answer to newLink and can't be read back.
   */
  codeHash: string
  expiresAt: number
  redeemedAs?: string
}

/** By the id of the login that asked, oldest first. A code outlives its successor's start: a phone may be scanning it. */
const linkCodes = transientTable<LinkCode[]>()

const findCode = (codes: LinkCode[] | undefined, code: string) =>
  codes?.find(({ codeHash }) => codeHash === hashToken(code))

/**
 * Unlike a hello, this neither deletes an expired login nor renews its last use.
 */
function liveLogin(ctx: Context, token: string) {
  const login = loginByToken(ctx, token)
  return login && !hasExpired(ctx, login) ? login : undefined
}

function newLink(ctx: Context, { token }: { token: string }) {
  const login = liveLogin(ctx, token)
  if (!login) return NOT_AUTHENTICATED
  const code = newToken()
  const expiresAt = ctx.clock.now() + CODE_LIFE_MS
  const codes = [...(linkCodes(ctx).get(login.id) ?? []), { codeHash: hashToken(code), expiresAt }]
  // A fifth code pushes out the oldest, which linkStatus then reports as expired even within its
  // minute.
  linkCodes(ctx).set(login.id, codes.slice(-MAX_CODES_PER_LOGIN))
  return json({ code, expiresAt })
}

function linkStatus(ctx: Context, { token, code }: { token: string; code: string }) {
  const login = liveLogin(ctx, token)
  if (!login) return NOT_AUTHENTICATED
  // Looks only among the asker's own codes, so the code of another login reads as expired.
  const link = findCode(linkCodes(ctx).get(login.id), code)
  // Checked before the time: a code redeemed after 59 seconds and asked about after 61 is still
  // 'redeemed'.
  if (link?.redeemedAs) return json({ status: 'redeemed', sessionId: link.redeemedAs })
  return json({ status: link && link.expiresAt > ctx.clock.now() ? 'pending' : 'expired' })
}

/** What a phone does with the code it scanned. */
export function redeemLinkCode(ctx: Context, code: string): { token: string; sessionId: string } | undefined {
  const [askerId = '', codes] = [...linkCodes(ctx)].find(([, each]) => findCode(each, code)) ?? []
  // The phone has no login yet, so the code alone leads to the asker. If the asker's login has
  // ended meanwhile, its code no longer works.
  const asker = logins(ctx).get(askerId)
  const link = findCode(codes, code)
  if (!asker || !link || link.redeemedAs || link.expiresAt <= ctx.clock.now()) return undefined
  const phone = addLogin(ctx, asker.userId, { platform: 'android', label: 'Android phone' })
  // Marks the very entry in the table, which makes the code single-use and lets linkStatus report
  // the phone. Nothing is awaited since the check, so two requests can't both pass it.
  link.redeemedAs = phone.sessionId
  return phone
}

export const handOff: Domain = {
  routes: [
    post('/auth/link/new', { token: text }, newLink),
    post('/auth/link/status', { token: text, code: text }, linkStatus),
  ],
}
