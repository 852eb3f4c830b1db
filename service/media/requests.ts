// A picture whose server copy is gone can be asked for again. One device that still has it uploads it under a new key.
import { DAY_MS, MINUTE_MS } from '../../shared/days.ts'
import type { ClientFrameOf, EpochSeal, MediaRequestState } from '../../shared/frames/index.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../shared/media/layout.ts'
import { MEDIA_DIRECT } from '../../shared/media/retention.ts'
import { isEpochNumber } from '../../shared/media/wrap-formats.ts'
import { id, listOf, oneOf, optional, shaped } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callerAt, sendTo } from '../core/peers.ts'
import { grantUpload, removeObject } from '../storage/addresses.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable, updateRow } from '../store/table.ts'
import { devicesAt, type Reached, reach } from './access.ts'
import { seal, wrap, wrapsOf } from './checks.ts'
import { copyOf, dropCopy, factsOf, type KeyTerms } from './items.ts'
import { keepCopy, meetsTerms, offerKeyTerms } from './key-terms.ts'
import { deviceKeys } from './keyring.ts'

type MediaRequest = Frozen<{
  mediaId: string
  askerIds: string[]
  askedAt: number
  /** The logins that can't serve it. */
  lacking: string[]
  reserve?: { reserveId: string; sessionId: string; terms: KeyTerms; grantedAt: number }
}>

const REQUEST_LIFE_MS = 7 * DAY_MS
const RESERVED_MS = 2 * MINUTE_MS // after that, another device may take over
const SERVED_KEPT_MS = DAY_MS

const requests = storedTable<MediaRequest>('media-requests')

export const hasRequested = (ctx: Context, userId: string, mediaId: string): boolean =>
  requests(ctx).get(mediaId)?.askerIds.includes(userId) ?? false

function dropReserve(ctx: Context, { mediaId, reserve }: MediaRequest): MediaRequest {
  if (reserve) removeObject(ctx, reserve.reserveId)
  return updateRow(requests(ctx), mediaId, { reserve: undefined })
}

function finish(ctx: Context, { mediaId, askerIds }: MediaRequest, state: MediaRequestState) {
  requests(ctx).delete(mediaId)
  for (const userId of askerIds) sendTo(ctx, userId, { type: 'media-request-state', mediaId, state })
}

function askHolders(ctx: Context, request: MediaRequest, { item, seat }: Reached) {
  const candidates = devicesAt(ctx, seat).filter(({ sessionId }) => !request.lacking.includes(sessionId))
  if (candidates.length === 0) return finish(ctx, dropReserve(ctx, request), 'unservable')
  for (const { sessionId } of candidates)
    callerAt(ctx, sessionId)?.send({ type: 'media-wanted', items: [factsOf(item)] })
}

/** The request for that item, if this device may serve it. */
function wantedFrom(ctx: Context, { userId, sessionId }: Caller, mediaId: string) {
  const [request, reached] = [requests(ctx).get(mediaId), reach(ctx, userId, mediaId)]
  const keyId = deviceKeys(ctx).get(sessionId)?.keyId
  if (!request || !keyId || typeof reached === 'string' || request.lacking.includes(sessionId)) return undefined
  return { request, keyId, ...reached }
}

export function repeatWanted(ctx: Context, caller: Caller): void {
  for (const request of requests(ctx).values()) {
    if (ctx.clock.now() - request.askedAt > REQUEST_LIFE_MS) finish(ctx, dropReserve(ctx, request), 'unservable')
  }
  const wanted = [...requests(ctx).keys()].flatMap((mediaId) => wantedFrom(ctx, caller, mediaId) ?? [])
  if (wanted.length > 0) caller.send({ type: 'media-wanted', items: wanted.map(({ item }) => factsOf(item)) })
}

function open(ctx: Context, caller: Caller, reached: Reached, alsoLacking: string[] = []) {
  const { mediaId } = reached.item
  const earlier = requests(ctx).get(mediaId)
  const askerIds = [...new Set([...(earlier?.askerIds ?? []), caller.userId])]
  const lacking = [...new Set([...(earlier?.lacking ?? []), caller.sessionId, ...alsoLacking])]
  const request = { ...earlier, mediaId, askerIds, lacking, askedAt: ctx.clock.now() }
  requests(ctx).set(mediaId, request)
  askHolders(ctx, request, reached)
}

function rerequest(ctx: Context, caller: Caller, { mediaId }: { mediaId: string }) {
  const answer = (state: MediaRequestState) => caller.send({ type: 'media-request-state', mediaId, state })
  const reached = reach(ctx, caller.userId, mediaId)
  if (typeof reached === 'string') return answer(reached)
  if (reached.item.withdrawn) return answer('deleted')
  if (copyOf(ctx, reached.item)) return answer('available')
  if (reached.item.kind !== 'image' || reached.item.tier === MEDIA_DIRECT) return answer('unservable')
  open(ctx, caller, reached)
  if (requests(ctx).has(mediaId)) answer('waiting')
}

function noteLacking(ctx: Context, caller: Caller, mediaId: string) {
  const wanted = wantedFrom(ctx, caller, mediaId)
  if (!wanted) return
  const request = updateRow(requests(ctx), mediaId, { lacking: [...wanted.request.lacking, caller.sessionId] })
  const isLast = devicesAt(ctx, wanted.seat).every(({ sessionId }) => request.lacking.includes(sessionId))
  if (isLast || request.reserve?.sessionId === caller.sessionId) askHolders(ctx, dropReserve(ctx, request), wanted)
}

function reserve(ctx: Context, caller: Caller, { mediaId }: { mediaId: string }) {
  const { sessionId } = caller
  const wanted = wantedFrom(ctx, caller, mediaId)
  if (!wanted) return caller.send({ type: 'media-reserve-refused', mediaId, reason: 'not-wanted' })
  const held = wanted.request.reserve
  const isTaken =
    held &&
    held.sessionId !== sessionId &&
    callerAt(ctx, held.sessionId) &&
    ctx.clock.now() - held.grantedAt < RESERVED_MS
  if (isTaken) return caller.send({ type: 'media-reserve-refused', mediaId, reason: 'busy' })

  dropReserve(ctx, wanted.request)
  const reserveId = newId(ctx, 'r')
  const { terms, fields } = offerKeyTerms(ctx, wanted.seat, wanted.keyId, 1)
  updateRow(requests(ctx), mediaId, { reserve: { reserveId, sessionId, terms, grantedAt: ctx.clock.now() } })
  const upload = grantUpload(ctx, reserveId, ciphertextTotalSize(wanted.item.bytes, DEFAULT_CHUNK_SIZE))
  caller.send({ type: 'media-reserve-grant', mediaId, reserveId, ...upload, ...fields })
}

function served(
  ctx: Context,
  caller: Caller,
  { mediaId, reserveId, seal, wraps }: Omit<ClientFrameOf<'media-reserve-done'>, 'type'>,
) {
  const wanted = wantedFrom(ctx, caller, mediaId)
  const held = wanted?.request.reserve
  if (!wanted || held?.reserveId !== reserveId || held.sessionId !== caller.sessionId) return
  if (!meetsTerms(ctx, wanted.item, reserveId, held.terms, { seal, wraps })) return noteLacking(ctx, caller, mediaId)
  dropCopy(ctx, mediaId)
  keepCopy(
    ctx,
    mediaId,
    { objectId: reserveId, until: ctx.clock.now() + SERVED_KEPT_MS, servedBy: caller.sessionId },
    { seal, wraps },
  )
  finish(ctx, wanted.request, 'available')
}

/** Only a copy that was served again can be thrown out this way. */
function rejectServed(ctx: Context, caller: Caller, { mediaId }: { mediaId: string }) {
  const reached = reach(ctx, caller.userId, mediaId)
  if (typeof reached === 'string' || !reached.item.copy?.servedBy) return
  dropCopy(ctx, mediaId)
  open(ctx, caller, reached, [reached.item.copy.servedBy])
}

export const rerequests: Domain = {
  features: { mediaRerequest: true },
  frames: [
    on('media-rerequest', { mediaId: id }, rerequest),
    on('media-have', { mediaIds: listOf(id), has: oneOf(false) }, (ctx, caller, { mediaIds }) => {
      for (const mediaId of mediaIds) noteLacking(ctx, caller, mediaId)
    }),
    on('media-reserve-request', { mediaId: id }, reserve),
    on(
      'media-reserve-done',
      {
        mediaId: id,
        reserveId: id,
        seal: optional(shaped<EpochSeal>({ epoch: isEpochNumber, seal })),
        wraps: optional(wrapsOf(wrap)),
      },
      served,
    ),
    on('media-reserve-bad', { mediaId: id }, rejectServed),
  ],
}
