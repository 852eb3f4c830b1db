// A call between two friends can go on with someone else. Its chat, its presence and its log are then the newcomer's.
import { concludedCallLog } from '../call-log.ts'
import { type CallBinding, NO_CALL } from '../state.ts'
import { announceJoin, chatForBinding } from './binding.ts'
import type { CallContext } from './context.ts'
import type { Lifecycle } from './lifecycle.ts'

export function createPartnerWatch({ gateway, steadyNow, get, change }: CallContext, { unbindDm }: Lifecycle) {
  /** When the friend left; null while they may be in the room. */
  let leftAt: number | null = null

  function goOnWith(userId: string, friendLeftAt: number) {
    const { room, invited, log } = get()
    // Of a friend who never came their own device tells, since they may still answer.
    const entry = log?.connectedAt ? concludedCallLog(log, friendLeftAt) : null
    if (entry) gateway.calls.get().sendCallLog(entry)
    unbindDm()

    const isFriend = gateway.friends.get().friends.some((friend) => friend.userId === userId)
    const binding: CallBinding = isFriend ? { kind: 'dm', withUserId: userId } : NO_CALL
    const direction = invited.includes(userId) ? 'outgoing' : 'incoming'
    change({
      binding,
      callChat: chatForBinding(binding),
      log: log && isFriend ? { ...log, withUserId: userId, direction, connectedAt: null } : null,
      rejoined: null,
    })
    announceJoin(binding, room, gateway)
  }

  return function follow() {
    const { view, binding, callChat, peerCount, onlyPeerId, callingOut, ringing, alone } = get()
    if (view !== 'call' || callChat?.kind !== 'dm') return
    const friendId = binding.kind === 'dm' ? binding.withUserId : callChat.userId
    // The relay may not name the friend's account.
    const mayBeHere = peerCount > 0 && (onlyPeerId === null || onlyPeerId === friendId)
    leftAt = mayBeHere ? null : (leftAt ?? steadyNow())
    // The friend has gone or won't come, and somebody else may answer.
    const next = ringing.includes(callChat.userId) ? undefined : ringing[0]
    const partner = onlyPeerId ?? (callingOut === true ? next : undefined)
    if (leftAt !== null && partner !== undefined) return goOnWith(partner, leftAt)
    if (callChat.userId === friendId && !alone) return
    // The chat of an emptied call is whoever’s may still answer, until the friend is back.
    const reader = onlyPeerId ?? next
    if (reader !== undefined && reader !== callChat.userId) change({ callChat: { kind: 'dm', userId: reader } })
  }
}
