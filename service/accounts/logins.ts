import type { Context } from '../core/context.ts'
import { type Caller, dismiss } from '../core/peers.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'

/** One signed-in device; on the wire it is called a session. */
export type Login = Frozen<{
  id: string
  userId: string
  /** The current token, then those offered to replace it. All are valid until the client confirms one. */
  tokenHashes: string[]
  tokenIssuedAt: number
  label: string
  platform: string
  createdAt: number
  lastUsed: number
}>

export type LoginEnd = 'session-revoked' | 'session-expired'

const IDLE_LIFE_MS = 90 * 24 * 3_600_000
const MAX_OPEN_OFFERS = 8 // a client that can't store tokens is offered one at every hello

export const logins = storedTable<Login>('logins')

export const loginsOf = groupIndex(logins, (login) => login.userId)

export function loginByToken(ctx: Context, token: string): Login | undefined {
  const hash = hashToken(token)
  return [...logins(ctx).values()].find((login) => login.tokenHashes.includes(hash))
}

export const isConnected = (ctx: Context, login: Login): boolean =>
  [...ctx.peers].some(({ caller }) => caller?.sessionId === login.id)

export const hasExpired = (ctx: Context, login: Login): boolean =>
  ctx.clock.now() - login.lastUsed >= IDLE_LIFE_MS && !isConnected(ctx, login)

const NEW_DEVICE = { platform: 'desktop', label: 'New device' }

export function addLogin(ctx: Context, userId: string, device = NEW_DEVICE): { token: string; sessionId: string } {
  const token = newToken()
  const id = `s${newToken()}` // opens call rooms, so it must not be guessable
  const now = ctx.clock.now()
  const times = { tokenIssuedAt: now, createdAt: now, lastUsed: now }
  logins(ctx).set(id, { id, userId, tokenHashes: [hashToken(token)], ...device, ...times })
  return { token, sessionId: id }
}

export function endLogin(ctx: Context, sessionId: string, reason: LoginEnd = 'session-revoked'): void {
  logins(ctx).delete(sessionId)
  for (const domain of ctx.domains) domain.loginEnded?.(ctx, sessionId, reason)
  for (const peer of ctx.peers) {
    if (peer.caller?.sessionId !== sessionId) continue
    dismiss(ctx, peer)
    peer.send({ type: 'rejected', reason })
  }
}

/** Ends whatever else can act for the account: its logins but the one to keep, and its AI tokens. */
export function lockOthersOut(ctx: Context, userId: string, keptSessionId?: string): void {
  for (const { id } of loginsOf(ctx, userId)) if (id !== keptSessionId) endLogin(ctx, id)
  for (const domain of ctx.domains) domain.othersLockedOut?.(ctx, userId)
}

export function offerToken(ctx: Context, caller: Caller): void {
  const login = logins(ctx).get(caller.sessionId)
  if (!login || !caller.rotatesTokens) return
  const token = newToken()
  const tokenHashes = [...login.tokenHashes, hashToken(token)]
  if (tokenHashes.length > 1 + MAX_OPEN_OFFERS) tokenHashes.splice(1, 1)
  updateRow(logins(ctx), login.id, { tokenHashes })
  caller.tokenOffers.push(hashToken(token))
  caller.send({ type: 'session-token', token })
}

/** The client has shown that it holds this token, so the ones before it are no longer valid. */
export function confirmToken(ctx: Context, login: Login, hash: string): void {
  const place = login.tokenHashes.indexOf(hash)
  if (place <= 0) return
  updateRow(logins(ctx), login.id, { tokenHashes: login.tokenHashes.slice(place), tokenIssuedAt: ctx.clock.now() })
}
