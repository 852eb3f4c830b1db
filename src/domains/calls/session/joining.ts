// Each way in which a person starts or joins a call.
import { isolate } from '../../../../shared/bidi.ts'
import type { CallKind, ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import { type CallLogContext, concludedCallLog } from '../call-log.ts'
import { NO_CALL } from '../state.ts'
import { voiceChannelOf } from './binding.ts'
import type { CallContext } from './context.ts'
import { type CallOptions, type Lifecycle, newRoomId } from './lifecycle.ts'

interface Friend {
  userId: string
  displayName: string
}

export type Joining = ReturnType<typeof createJoining>

export function createJoining(context: CallContext, lifecycle: Lifecycle) {
  const { options, gateway, steadyNow, line, get, toast } = context
  const { beginCall, inviteToCurrentCall, isOpenOn } = lifecycle

  function beginDmCall(call: Omit<CallLogContext, 'connectedAt' | 'group'>, how: CallOptions) {
    const callLog = { ...call, connectedAt: null, group: false }
    beginCall({ kind: 'dm', withUserId: call.withUserId }, call.roomId, { ...how, callLog })
  }

  function startCall(friend?: Friend, kind: CallKind = 'voice') {
    const [roomId, video] = [newRoomId(), kind === 'video']
    if (!friend) return beginCall(NO_CALL, roomId, { video })
    const { userId } = friend
    beginDmCall({ roomId, withUserId: userId, direction: 'outgoing', kind }, { video, ring: { userId, kind } })
  }

  function accept(how: CallOptions) {
    const { incomingCall: ring, clearIncomingCall } = gateway.calls.get()
    if (!ring) return
    clearIncomingCall() // first: a ring during a call is declined as busy
    const { from, roomId, kind } = ring
    beginDmCall({ roomId, withUserId: from.userId, direction: 'incoming', kind }, how)
  }

  return {
    /** Starts a call without ringing anyone. */
    startCallSolo: () => startCall(),

    /** Rings the friend into the open call, or else into a new one. */
    onFriendCall(friend: Friend, kind: CallKind = 'voice') {
      if (get().view !== 'call') return startCall(friend, kind)
      inviteToCurrentCall(friend.userId, kind)
      toast(`Calling ${isolate(friend.displayName)}…`, 'info')
    },

    acceptCall: (video = false) => accept({ video }),

    /** The call goes on in the caller's room, with the same switches. */
    moveToCaller() {
      const { log } = get()
      const { micOn, camOn: video } = line.switches()
      const entry = log?.connectedAt ? concludedCallLog(log, steadyNow()) : null
      if (entry) gateway.calls.get().sendCallLog(entry)
      accept({ micOn, video, minimized: options().foreground.callMinimized })
    },

    joinDmCall({ userId }: Friend, roomId: string, kind: CallKind = 'voice') {
      if (!roomId) return
      beginDmCall({ roomId, withUserId: userId, direction: 'outgoing', kind }, { video: kind === 'video' })
    },

    joinGroupCall(groupId: string, kind: CallKind = 'voice') {
      const roomId = gateway.groups.get().groups[groupId]?.roomId
      if (roomId) beginCall({ kind: 'group', groupId }, roomId, { video: kind === 'video' })
    },

    joinVoiceChannel(community: CommunityRecord, { id, kind, roomId }: ChannelRecord) {
      if (kind !== 'voice' || !roomId || voiceChannelOf(get().binding)?.channelId === id) return
      beginCall({ kind: 'voice', communityId: community.id, channelId: id }, roomId, { minimized: true })
    },

    joinEventRoom(communityId: string, eventId: string, roomId: string) {
      if (!roomId || isOpenOn(roomId)) return
      const { binding } = get()
      // The same meeting goes on in another room, where whoever is muted must not be heard.
      const isSame = binding.kind === 'event' && binding.eventId === eventId
      const micOn = !isSame || line.switches().micOn
      beginCall({ kind: 'event', communityId, eventId }, roomId, { micOn, minimized: true })
    },
  }
}
