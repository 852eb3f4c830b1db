// An account's keys, sealed by one of its devices to another. Only that other device is given them.
import type { RosterKeys, ServedKeySeal } from '../../../shared/frames/index.ts'
import { isKeySealShape } from '../../../shared/secret/history/key-seal.ts'
import { attemptLimit } from '../../core/attempts.ts'
import { id, text } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import { storedTable } from '../../store/table.ts'
import { callersOfDevice, claimOf } from '../devices.ts'
import { deviceIn, type Head, headOf, hkIdIn } from '../identities.ts'
import { notify } from '../notices.ts'
import { secretChatsOn } from '../switches.ts'

const SEALS_KEPT = 32

/** By account and device, oldest first. */
const seals = storedTable<ServedKeySeal[]>('secret-key-seals')
const requests = attemptLimit(3)

const keyOf = (userId: string, sdId: string) => `${userId}:${sdId}`

/**
 * Empty both for a connection without a claim and for a device that has no seals, so callers
 * needn't tell them apart.
 */
function sealsFor(ctx: Context, caller: Caller) {
  const sdId = claimOf(caller)
  return (sdId && seals(ctx).get(keyOf(caller.userId, sdId))) || []
}

/**
 * Stamps the seal with the identity key, epoch and history key of the head at this moment; the
 * sender doesn't supply them. Nothing is kept if the head has no history key, or if the same seal
 * is there already.
 */
function keep(ctx: Context, head: Head, sdId: string, seal: string) {
  const { userId, aikPub, epoch } = head
  const hkId = hkIdIn(head)
  const kept = seals(ctx).get(keyOf(userId, sdId)) ?? []
  if (!hkId || kept.some((each) => each.seal === seal)) return
  // With 32 kept, a new one makes 33 and the oldest falls out.
  seals(ctx).set(keyOf(userId, sdId), [...kept, { aikPub, epoch, hkId, seal }].slice(-SEALS_KEPT))
}

/** Seals end with their device, and with their chain. */
export function moveSeals(ctx: Context, before: Head | undefined, head: Head, added: RosterKeys['seals']): void {
  // Deleting comes before adding: a device may be listed both before and in a new first head, and
  // its fresh seals would otherwise be wiped with the old ones.
  for (const { sdId } of before?.devices ?? []) {
    if (head.epoch === 1 || !deviceIn(head, sdId)) seals(ctx).delete(keyOf(head.userId, sdId))
  }
  for (const { sdId, seal } of added) keep(ctx, head, sdId, seal)
}

const sendSeals = (ctx: Context, caller: Caller) =>
  caller.send({ type: 'secret-key-seals', seals: sealsFor(ctx, caller) })

/** A client asks once on each connection at most, and never for a seal that brings no new history key. */
export function pushSeals(ctx: Context, caller: Caller): void {
  // Sends nothing when there is nothing to give, unlike an explicit request, which is answered
  // with an empty list.
  if (sealsFor(ctx, caller).length > 0) sendSeals(ctx, caller)
}

/**
 * A refused put gets no answer. A stored seal waits in the table if its device isn't connected.
 */
function put(ctx: Context, caller: Caller, { sdId, seal }: { sdId: string; seal: string }) {
  const head = headOf(ctx, caller.userId)
  if (!head || !secretChatsOn(ctx) || !claimOf(caller) || !deviceIn(head, sdId) || !isKeySealShape(seal)) return
  keep(ctx, head, sdId, seal)
  // Each receiver gets its whole list again, not just the new seal.
  for (const receiver of callersOfDevice(ctx, caller.userId, sdId)) pushSeals(ctx, receiver)
}

function askOthers(ctx: Context, caller: Caller) {
  const refuse = (refused: string) => caller.send({ type: 'secret-seal-request-result', ok: false, refused })
  const sdId = claimOf(caller)
  if (!secretChatsOn(ctx)) return refuse('disabled')
  if (!sdId) return refuse('not-claimed')
  // Counted by device, so a new connection doesn't start a new count. Checked last, so requests
  // refused above don't use it up.
  if (!requests.allows(ctx, keyOf(caller.userId, sdId))) return refuse('rate-limited')
  notify(ctx, caller.userId, { kind: 'seal-requested', sdId }, caller)
  caller.send({ type: 'secret-seal-request-result', ok: true })
}

export const SEAL_FRAMES = [
  on('secret-key-seals-req', {}, sendSeals),
  on('secret-key-seal-put', { sdId: id, seal: text }, put),
  on('secret-seal-request', {}, askOthers),
]
