// A device wraps older messages to its account's newest history key, so that later devices can read them.
import type { BackfillItem, SecretCursor } from '../../../shared/frames/index.ts'
import { SECRET_BACKFILL_BATCH } from '../../../shared/secret/limits.ts'
import { isHkWrapShape } from '../../../shared/secret/message/content-key.ts'
import { locate } from '../../chat/kinds.ts'
import { messagesOf } from '../../chat/messages.ts'
import { id, listOf, shaped, text } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import { count, cursor } from '../checks.ts'
import { claimOf } from '../devices.ts'
import { headOf, hkIdIn } from '../identities.ts'
import { secretTextOn } from '../switches.ts'
import { addHkWrap, envelopeOf, hasHkWrap, pageRowFor } from './envelopes.ts'
import { secretMessages, secretSeatsOf } from './threads.ts'

const PAGE_ROWS = 200 // a client takes ten pages in a run

/** The cursor is the id of the last row, so rows that were wrapped or deleted meanwhile shift nothing. */
function sendPage(ctx: Context, caller: Caller, { cursor = '' }: { cursor?: SecretCursor }) {
  const { userId } = caller
  const refuse = (refused: string) => caller.send({ type: 'secret-backfill-page', rows: [], refused })
  if (!secretTextOn(ctx)) return refuse('disabled')
  if (!claimOf(caller)) return refuse('not-claimed')
  const hkId = hkIdIn(headOf(ctx, userId))
  const lacksWrap = (messageId: string) => {
    const envelope = envelopeOf(ctx, messageId)
    return hkId !== undefined && envelope !== undefined && !hasHkWrap(envelope, userId, hkId)
  }
  const lacking = secretSeatsOf(ctx, userId)
    .flatMap((seat) => messagesOf(ctx, seat.threadKey).map((message) => ({ seat, message })))
    .filter(({ message }) => message.id > String(cursor) && lacksWrap(message.id))
    .sort((a, b) => (a.message.id < b.message.id ? -1 : 1))
  const rows = lacking.slice(0, PAGE_ROWS).map(({ seat, message }) => pageRowFor(ctx, caller, seat, message))
  caller.send({ type: 'secret-backfill-page', rows, cursor: lacking.length > PAGE_ROWS ? rows.at(-1)?.id : undefined })
}

/** Returns why the wrap was refused. One that is there is never replaced: the new one might open for nobody. */
function store(ctx: Context, caller: Caller, { messageId, editSeq, hkId, wrap }: BackfillItem): string | undefined {
  const { userId } = caller
  if (!claimOf(caller)) return 'not-claimed'
  const envelope = locate(ctx, secretMessages, userId, messageId) && envelopeOf(ctx, messageId)
  if (!envelope) return 'gone'
  if (envelope.editSeq !== editSeq || hkId !== hkIdIn(headOf(ctx, userId))) return 'stale'
  if (!isHkWrapShape(wrap)) return 'invalid'
  if (!hasHkWrap(envelope, userId, hkId)) addHkWrap(ctx, messageId, envelope, { userId, hkId, wrap })
  return undefined
}

const items = listOf(shaped<BackfillItem>({ messageId: id, editSeq: count, hkId: id, wrap: text }))

export const BACKFILL_FRAMES = [
  on('secret-backfill-page-req', { cursor }, sendPage),
  on('secret-hk-backfill', { items }, (ctx, caller, frame) => {
    const refused = frame.items.flatMap((item, index) => {
      const { messageId, editSeq, hkId } = item
      const reason = index < SECRET_BACKFILL_BATCH ? store(ctx, caller, item) : 'rate-limited'
      return reason ? { messageId, editSeq, hkId, reason } : []
    })
    caller.send({ type: 'secret-hk-backfill-result', refused })
  }),
]
