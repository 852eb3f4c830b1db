// What comes back for a ring that was sent from here, and the gateway's other news about calls.
import { RING_TIMEOUT_MS } from '../../../../shared/frames/calls.ts'
import { dmTag } from '../../notifications/index.ts'
import { remoteDeclinedCallLog, ringCallLog } from '../call-log.ts'
import { ASK_CALL_BACK_LABEL } from '../history.ts'
import type { CallEvents } from '../invites.ts'
import { type CallContext, keyedTimer } from './context.ts'
import type { Joining } from './joining.ts'
import type { Lifecycle } from './lifecycle.ts'
import { RING_OUT_GRACE_MS } from './ringing-in.ts'

const DECLINE_LEAVE_GRACE_MS = 3000
const CALL_BACK_OFFER_MS = 12_000
const MESSAGE_OFFER_MS = 9000

export function createRingingOut(context: CallContext, { isOpenOn, unbindDm, leave }: Lifecycle, joining: Joining) {
  const { options, gateway, clock, get, change, toast, nameOf } = context
  const calls = gateway.calls.get
  const noAnswerTimer = keyedTimer(clock, RING_TIMEOUT_MS + RING_OUT_GRACE_MS, giveUp)
  const declinedTimer = keyedTimer(clock, DECLINE_LEAVE_GRACE_MS, leave)
  let lastDeclined: { key: string; invited: readonly string[] } | null = null

  /** The call with this friend alone, whom nobody has joined yet. */
  function freshCallWith(userId: string, roomId: string) {
    const { log } = get()
    return log?.roomId === roomId && log.withUserId === userId && log.connectedAt === null ? log : null
  }

  function giveUp() {
    toast('No answer.', 'info')
    leave()
  }

  function offerInstead(userId: string, unreachable: string) {
    const openThread = () => options().notifications.open(dmTag(userId))
    if (gateway.connection.get().features.callbackRequests) {
      const action = { label: ASK_CALL_BACK_LABEL, onClick: () => calls().requestCallback(userId) }
      const offer = { duration: CALL_BACK_OFFER_MS, action, onClick: openThread }
      return toast(`${unreachable} Ask them to call you back?`, 'warn', offer)
    }
    const action = { label: 'Message', onClick: openThread }
    toast(`${unreachable} Leave them a message instead.`, 'warn', { duration: MESSAGE_OFFER_MS, action })
  }

  const gatewayHandlers: CallEvents = {
    onCallDeclined(byUserId, roomId) {
      const key = `${byUserId}|${roomId}`
      const { invited } = get()
      // The same news again, unless they were rung once more.
      if (lastDeclined?.key === key && lastDeclined.invited === invited) return
      lastDeclined = { key, invited }
      const name = nameOf(byUserId)
      toast(name ? `${name} declined the call.` : 'Your call was declined.', 'info')
      options().notifications.interaction('call-declined')

      // Someone who was rung in besides says nothing about the call with the friend, which may still be ringing.
      const fresh = freshCallWith(byUserId, roomId)
      const entry = remoteDeclinedCallLog(fresh, roomId)
      if (!entry) return
      calls().sendCallLog(entry)
      change({ log: null, callingOut: fresh?.direction === 'outgoing' && 'declined' })
    },

    onCallReach(toUserId, roomId, reach) {
      if (reach === 'live' || !isOpenOn(roomId) || !get().invited.includes(toUserId)) return
      const name = nameOf(toUserId)
      if (reach === 'push') return toast(name ? `Ringing ${name}'s phone…` : 'Ringing their phone…', 'info')
      const unreachable = `${name ?? 'They'} can't be reached right now.`
      if (!freshCallWith(toUserId, roomId)) return toast(unreachable, 'info')
      offerInstead(toUserId, unreachable)
      leave()
    },

    onCallNoAnswer(toUserId, roomId) {
      if (freshCallWith(toUserId, roomId)?.direction === 'outgoing') giveUp()
    },

    onCallCancelled: (userId, roomId, kind) =>
      calls().sendCallLog(ringCallLog({ from: { userId }, roomId, kind }, 'cancelled')),

    // It can arrive before the third person is seen in the room.
    onCallPromoted(roomId, groupId) {
      if (!isOpenOn(roomId)) return
      const { log } = get()
      change({ callChat: { kind: 'group', groupId }, log: log && { ...log, group: true } })
      unbindDm()
    },

    onCallbackRequested(fromUserId) {
      const friend = gateway.friends.get().friends.find(({ userId }) => userId === fromUserId)
      if (!friend) return
      options().notifications.notifyCallbackRequest(fromUserId, friend.displayName, () => joining.onFriendCall(friend))
    },

    onCallbackSent: (toUserId) =>
      toast(`${nameOf(toUserId) ?? 'They'} will see that you asked them to call back.`, 'success'),
  }

  return {
    gatewayHandlers,
    follow() {
      const { log, placing, callingOut, room } = get()
      noAnswerTimer(log?.direction === 'outgoing' && log.connectedAt === null && !placing && room)
      declinedTimer(callingOut === 'declined' && room)
    },
  }
}
