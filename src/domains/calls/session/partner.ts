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
    const { callChat, peerCount, onlyPeerId } = get()
    if (callChat?.kind !== 'dm') return
    if (peerCount === 0) leftAt ??= steadyNow()
    // The relay may not name the friend's account.
    else if (onlyPeerId === null || onlyPeerId === callChat.userId) leftAt = null
    else goOnWith(onlyPeerId, leftAt ?? steadyNow())
  }
}
