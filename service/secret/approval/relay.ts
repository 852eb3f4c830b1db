// Carries the steps of a device approval between the logins of one account. What they say is opaque here.
import type { ClientFrameOf, ProvisionStep } from '../../../shared/frames/index.ts'
import { SECRET_PROVISION_DATA_MAX } from '../../../shared/secret/limits.ts'
import { id, oneOf, optional, textUpTo } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import { claimOf } from '../devices.ts'
import { secretChatsOn } from '../switches.ts'
import { siblingsOf, startWaiting, stopWaiting, waitingOf } from './waiting.ts'

type Step = Omit<ClientFrameOf<'secret-provision'>, 'type'>

/**
 * Steps that need a claimed device; from any other connection they are dropped.
 */
const APPROVER_STEPS: readonly ProvisionStep[] = ['offer', 'key']

/** The sessions that a connection has exchanged steps with since its last abort. */
const counterparts = new WeakMap<Caller, Set<string>>()

function link(caller: Caller, { sessionId }: Caller) {
  counterparts.set(caller, (counterparts.get(caller) ?? new Set<string>()).add(sessionId))
}

/**
 * The most exact address wins: toSession decides alone, whatever else is set. A bare offer goes to
 * each waiting sibling and a bare abort to the sender's counterparts. Any other step without an
 * address reaches nobody.
 */
function isAddressed(ctx: Context, sender: Caller, other: Caller, { step, toSession, toSdId }: Step): boolean {
  const waiting = waitingOf(ctx, other)
  if (toSession !== undefined) return other.sessionId === toSession
  if (step === 'offer') return waiting !== undefined && (toSdId === undefined || waiting.sdId === toSdId)
  // Only a claim proves a device id: a waiting sign-in can name any.
  if (toSdId !== undefined) return claimOf(other) === toSdId
  return step === 'abort' && counterparts.get(sender)?.has(other.sessionId) === true
}

function relay(ctx: Context, caller: Caller, frame: Step) {
  const { step, data } = frame
  const fromSdId = claimOf(caller)
  // Dropped without an answer to the sender.
  if (!secretChatsOn(ctx) || (APPROVER_STEPS.includes(step) && !fromSdId)) return
  // Waiting is not passed on as a step; the siblings get a hint instead.
  if (step === 'await') return startWaiting(ctx, caller, frame.sdId)

  // The receivers are settled before the loop starts, so the links that an abort deletes can't
  // cost anyone the frame. The device id comes from the claim, not from the frame.
  for (const other of siblingsOf(ctx, caller).filter((each) => isAddressed(ctx, caller, each, frame))) {
    other.send({ type: 'secret-provision', step, fromSession: caller.sessionId, fromSdId, data })
    if (step === 'abort') {
      // Both sides forget each other, or a later bare abort would still reach this session.
      counterparts.get(caller)?.delete(other.sessionId)
      counterparts.get(other)?.delete(caller.sessionId)
    } else {
      link(caller, other)
      link(other, caller)
    }
  }
  // Does nothing if the caller wasn't waiting.
  if (step === 'abort' || step === 'confirm') stopWaiting(ctx, caller)
}

const STEP = {
  step: oneOf<ProvisionStep>('await', 'offer', 'hello', 'key', 'confirm', 'abort'),
  toSession: optional(id),
  toSdId: optional(id),
  sdId: optional(id),
  data: optional(textUpTo(SECRET_PROVISION_DATA_MAX)),
}

export const RELAY_FRAMES = [on('secret-provision', STEP, relay)]
