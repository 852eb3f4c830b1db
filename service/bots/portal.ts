// The developer portal: plain pages on which a person makes and deletes bots. The app opens it by a one-time address;
// from then on each form carries a pass, which ends with the login that asked for the address.
import { HOUR_MS, MINUTE_MS } from '../../shared/days.ts'
import { hasExpired, loginByToken, logins } from '../accounts/logins.ts'
import { displayNameOf } from '../accounts/rules.ts'
import { optional, text, textUpTo } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { get, json, post, type Reply, type Request, refusal } from '../core/http.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import { dropOldest, transientTable } from '../store/table.ts'
import { addBot, deleteBot, replaceToken } from './bots.ts'
import { BAD_NAME, botsPage, docsPage, MAX_DESCRIPTION_LEN, SIGNED_OUT, tokenNotice } from './portal-pages.ts'
import { type Bot, bots, botsOf } from './records.ts'

/** Secrets that stand for a login for a while. */
function tickets(lifeMs: number) {
  const rows = transientTable<{ sessionId: string; expiresAt: number }>()
  return {
    issue(ctx: Context, sessionId: string): string {
      const secret = newToken()
      dropOldest(rows(ctx), ({ expiresAt }) => expiresAt <= ctx.clock.now())
      rows(ctx).set(hashToken(secret), { sessionId, expiresAt: ctx.clock.now() + lifeMs })
      return secret
    },
    loginOf(ctx: Context, secret: string) {
      const row = rows(ctx).get(hashToken(secret))
      return row && row.expiresAt > ctx.clock.now() ? logins(ctx).get(row.sessionId) : undefined
    },
    end: (ctx: Context, secret: string) => void rows(ctx).delete(hashToken(secret)),
  }
}

const entryCodes = tickets(2 * MINUTE_MS)
const passes = tickets(HOUR_MS)

function newAddress(ctx: Context, { token }: { token: string }, url: URL) {
  const login = loginByToken(ctx, token)
  if (!login || hasExpired(ctx, login)) return refusal(401, 'not-authenticated')
  return json({ url: `${url.origin}/developer/?code=${entryCodes.issue(ctx, login.id)}` })
}

function enter(ctx: Context, { url }: Request) {
  const code = url.searchParams.get('code') ?? ''
  const login = entryCodes.loginOf(ctx, code)
  if (!login) return SIGNED_OUT
  entryCodes.end(ctx, code)
  return botsPage(botsOf(ctx, login.userId), passes.issue(ctx, login.id))
}

/** `work` returns the notice, as markup, that is shown above the list of bots. */
function withPass(ctx: Context, pass: string, work: (userId: string) => string | undefined): Reply {
  const userId = passes.loginOf(ctx, pass)?.userId
  if (!userId) return SIGNED_OUT
  const notice = work(userId) ?? ''
  return botsPage(botsOf(ctx, userId), pass, notice)
}

const createRoute = post(
  '/developer/create',
  { pass: text, name: text, description: optional(textUpTo(MAX_DESCRIPTION_LEN)) },
  (ctx, form) =>
    withPass(ctx, form.pass, (ownerId) => {
      const name = displayNameOf(form.name)
      const description = form.description?.trim() || undefined
      return name ? tokenNotice(addBot(ctx, { ownerId, name, description, commands: [] })) : BAD_NAME
    }),
)

const ownBotRoute = (path: string, work: (ctx: Context, bot: Bot) => string | undefined) =>
  post(path, { pass: text, botId: text }, (ctx, { pass, botId }) =>
    withPass(ctx, pass, (userId) => {
      const bot = bots(ctx).get(botId)
      return bot?.ownerId === userId ? work(ctx, bot) : undefined
    }),
  )

export const portal: Domain = {
  routes: [
    post('/auth/portal/new', { token: text }, newAddress),
    get('/developer/', enter),
    get('/developer/docs', (_, { url }) => docsPage(url.host)),
    createRoute,
    ownBotRoute('/developer/new-token', (ctx, bot) => tokenNotice(replaceToken(ctx, bot.id))),
    ownBotRoute('/developer/delete', (ctx, bot) => void deleteBot(ctx, bot)),
  ],
}
