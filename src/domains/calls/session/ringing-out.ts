// What comes back for a ring that was sent from here, and the gateway's other news about calls.
import { RING_TIMEOUT_MS } from '../../../../shared/frames/calls.ts'
import type { CallLogEntry } from '../../../../shared/frames/index.ts'
import { dmTag } from '../../notifications/index.ts'
import { type CallLogContext, concludedCallLog, remoteDeclinedCallLog, ringCallLog } from '../call-log.ts'
import { ASK_CALL_BACK_LABEL } from '../history.ts'
import type { CallEvents } from '../invites.ts'
import { type CallContext, keyedTimer } from './context.ts'
import type { Joining } from './joining.ts'
import type { Lifecycle } from './lifecycle.ts'
import { RING_OUT_GRACE_MS } from './ringing-in.ts'

const DECLINE_LEAVE_GRACE_MS = 3000
const CALL_BACK_OFFER_MS = 12_000
const MESSAGE_OFFER_MS = 9000

export function createRingingOut(context: CallContext, { isOpenOn, growInto, leave }: Lifecycle, joining: Joining) {
  const { options, gateway, clock, steadyNow, get, change, toast, nameOf } = context
  const calls = gateway.calls.get
  const noAnswerTimer = keyedTimer(clock, RING_TIMEOUT_MS + RING_OUT_GRACE_MS, giveUp)
  const declinedTimer = keyedTimer(clock, DECLINE_LEAVE_GRACE_MS, leave)
  let lastDeclined = ''

  /** The call with this friend alone, whom nobody has joined yet. */
  function freshCallWith(userId: string, roomId: string) {
    const { log } = get()
    return log?.roomId === roomId && log.withUserId === userId && log.connectedAt === null ? log : null
  }

  /**
   * Returns whether the call is over with it: nobody has come, and nobody else is being rung. `entryOf` makes the row of a
   * call with this friend alone.
   */
  function endRing(userId: string, roomId: string, entryOf: (log: CallLogContext | null) => CallLogEntry | null) {
    if (!isOpenOn(roomId)) return false
    const fresh = freshCallWith(userId, roomId)
    const isOut = get().callingOut === true || fresh?.direction === 'outgoing'
    change({ ringing: get().ringing.filter((id) => id !== userId) }) // and so the call may be another friend's by now
    const entry = entryOf(fresh)
    if (entry) calls().sendCallLog(entry)
    if (entry && get().log === fresh) change({ log: null })
    return isOut && get().ringing.length === 0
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
      const isAnswer = isOpenOn(roomId) && get().ringing.includes(byUserId)
      if (!isAnswer && lastDeclined === key) return // the same news again
      lastDeclined = key
      const name = nameOf(byUserId)
      toast(name ? `${name} declined the call.` : 'Your call was declined.', 'info')
      options().notifications.interaction('call-declined')

      const isOver = endRing(byUserId, roomId, (log) => remoteDeclinedCallLog(log, roomId))
      if (isOver) change({ callingOut: 'declined' })
    },

    onCallReach(toUserId, roomId, reach) {
      if (reach === 'live' || !isOpenOn(roomId) || !get().invited.includes(toUserId)) return
      const name = nameOf(toUserId)
      if (reach === 'push') return toast(name ? `Ringing ${name}'s phone…` : 'Ringing their phone…', 'info')
      const unreachable = `${name ?? 'They'} can't be reached right now.`
      const barred = `${name ?? 'They'} can’t join this call: it isn’t open to them.`
      if (freshCallWith(toUserId, roomId)) offerInstead(toUserId, unreachable)
      else toast(reach === 'barred' ? barred : unreachable, 'info')
      // None of their devices tells of it. The end of the call does.
      const isOver = endRing(toUserId, roomId, (log) => (get().ringing[0] ? concludedCallLog(log, steadyNow()) : null))
      if (isOver) leave()
    },

    onCallNoAnswer(toUserId, roomId) {
      if (endRing(toUserId, roomId, () => null)) giveUp()
    },

    onCallCancelled: (userId, roomId, kind) =>
      calls().sendCallLog(ringCallLog({ from: { userId }, roomId, kind }, 'cancelled')),

    // It can arrive before the third person is seen in the room.
    onCallPromoted: (roomId, groupId) => isOpenOn(roomId) && growInto(groupId),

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
      const { log, placing, callingOut, invited, room } = get()
      const isOut = callingOut === true || (log?.direction === 'outgoing' && log.connectedAt === null)
      // Anew with each ring, so that the last one has its time, too.
      noAnswerTimer(isOut && !placing && (invited.length > 0 ? invited : room))
      declinedTimer(callingOut === 'declined' && room)
    },
  }
}
