/*
 * Creates, looks up, edits and revokes the secret tokens through which an AI acts for a person.
 * Creation hands the secret out in its reply and keeps only the hash, so a later lookup hashes
 * what it is given and compares. Edits and revocations asked for by a caller first check that the
 * token is theirs; someone else's token gets the same answer as a missing one. Every change ends
 * up in a fresh push of the person's token list.
 */
import { AI_CAP, AI_CAP_DEFAULT, aiPlaceKey, MAX_AI_TOKEN_NAME_LEN } from '../../shared/ai.ts'
import { DAY_MS } from '../../shared/days.ts'
import { cleanDisplayName } from '../../shared/display-name.ts'
import type { AiPlaceRef, ClientFrameOf } from '../../shared/frames/index.ts'
import { type Context, newId } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import { updateRow } from '../store/table.ts'
import { dropExpired } from './expiry.ts'
import { withdrawHeld } from './held.ts'
import { pushList } from './pushes.ts'
import { type Token, tokenRecord, tokens, tokensOf } from './records.ts'
import { askOwnerFirst, dropDrafts } from './sending.ts'

const MAX_TOKENS = 10
const LIFE_MS = { day: DAY_MS, week: 7 * DAY_MS, month: 30 * DAY_MS }
/**
 * The union of all bits in AI_CAP. Masking with it keeps undefined bits in a client's number from
 * being stored.
 */
const ALL_CAPS = Object.values(AI_CAP).reduce<number>((all, cap) => all | cap, 0)

const refuse = (caller: Caller, error: string) => caller.send({ type: 'ai-token-error', error })

export function tokenBySecret(ctx: Context, secret: string): Token | undefined {
  // Must run before the search, which itself doesn't look at expiresAt.
  dropExpired(ctx)
  const hash = hashToken(secret)
  return [...tokens(ctx).values()].find(({ secretHash }) => secretHash === hash)
}

export function createToken(ctx: Context, caller: Caller, frame: Omit<ClientFrameOf<'ai-token-create'>, 'type'>) {
  const { userId } = caller
  const name = cleanDisplayName(frame.name)
  if (name === '' || name.length > MAX_AI_TOKEN_NAME_LEN) return refuse(caller, 'invalid-name')
  if (tokensOf(ctx, userId).length >= MAX_TOKENS) return refuse(caller, 'token-limit')

  const secret = `pvai_${newToken()}`
  const createdAt = ctx.clock.now()
  // Without an expiry there is no end date; 'week' gives createdAt plus seven days. Recipients
  // start as null, which the tools read as every friend, while an empty list would admit none.
  // Places start empty, so there is nowhere to post until an update names some.
  const token: Token = {
    id: newId(ctx, 't'),
    userId,
    secretHash: hashToken(secret),
    name,
    createdAt,
    expiresAt: frame.expiry && createdAt + LIFE_MS[frame.expiry],
    caps: (frame.caps ?? AI_CAP_DEFAULT) & ALL_CAPS,
    askFirst: false,
    recipients: null,
    places: [],
  }
  tokens(ctx).set(token.id, token)
  caller.send({ type: 'ai-token-created', token: tokenRecord(token), secret })
  pushList(ctx, userId, 'tokens')
  dropExpired(ctx)
}

/**
 * Rebuilds the reference from its known fields, so extra ones sent by a client aren't stored.
 */
const copyOf = (place: AiPlaceRef): AiPlaceRef =>
  place.kind === 'group'
    ? { kind: 'group', groupId: place.groupId }
    : { kind: 'channel', communityId: place.communityId, channelId: place.channelId }

/** People and places are stored as they are named. Whether they can be reached is checked at each use. */
export function updateToken(ctx: Context, caller: Caller, frame: Omit<ClientFrameOf<'ai-token-update'>, 'type'>) {
  const { tokenId, seq, askFirst } = frame
  const token = tokens(ctx).get(tokenId)
  if (token?.userId !== caller.userId) return refuse(caller, 'no-such-token')
  const recipients = frame.recipients && [...new Set(frame.recipients)]
  // Keyed by place, so naming one twice stores it once.
  const places = [...new Map(frame.places.map((place) => [aiPlaceKey(place), copyOf(place)])).values()]
  updateRow(tokens(ctx), tokenId, { caps: frame.caps & ALL_CAPS, askFirst, recipients, places })
  // Needs the askFirst from before the update: only a switch from off to on counts.
  if (askFirst && !token.askFirst) askOwnerFirst(ctx, token)
  // The list first: after the acknowledgement, the client builds its next change on the list.
  pushList(ctx, caller.userId, 'tokens')
  caller.send({ type: 'ai-token-updated', tokenId, seq })
}

/** What the tokens wrote and nobody has read yet goes with them: they may have been stolen. */
export function revokeTokens(ctx: Context, userId: string, isMeant = (_tokenId: string) => true): void {
  // Drafts and held messages carry the token id themselves, so the same test still finds them once
  // the rows are gone.
  for (const { id } of tokensOf(ctx, userId)) if (isMeant(id)) tokens(ctx).delete(id)
  dropDrafts(ctx, userId, ({ tokenId }) => isMeant(tokenId))
  withdrawHeld(ctx, userId, ({ tokenId }) => isMeant(tokenId))
  pushList(ctx, userId, 'tokens')
}

export function revokeToken(ctx: Context, caller: Caller, { tokenId }: { tokenId: string }): void {
  if (tokens(ctx).get(tokenId)?.userId === caller.userId) revokeTokens(ctx, caller.userId, (id) => id === tokenId)
  else refuse(caller, 'no-such-token')
}
