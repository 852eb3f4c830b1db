// Each way in which a person starts or joins a call.
import { isolate } from '../../../../shared/bidi.ts'
import type { CallKind, ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import type { CallLogContext } from '../call-log.ts'
import { NO_CALL } from '../state.ts'
import { voiceChannelOf } from './binding.ts'
import type { CallContext } from './context.ts'
import { type Lifecycle, newRoomId } from './lifecycle.ts'

interface Friend {
  userId: string
  displayName: string
}

export type Joining = ReturnType<typeof createJoining>

export function createJoining({ gateway, get, toast }: CallContext, lifecycle: Lifecycle) {
  const { beginCall, inviteToCurrentCall, isOpenOn } = lifecycle

  function beginDmCall(call: Omit<CallLogContext, 'connectedAt' | 'group'>, how: { video: boolean; rings?: boolean }) {
    const { withUserId, roomId, kind } = call
    beginCall({ kind: 'dm', withUserId }, roomId, {
      video: how.video,
      callLog: { ...call, connectedAt: null, group: false },
      ring: how.rings ? { userId: withUserId, kind } : undefined,
    })
  }

  function startCall(friend?: Friend, kind: CallKind = 'voice') {
    const [roomId, video] = [newRoomId(), kind === 'video']
    if (friend) beginDmCall({ roomId, withUserId: friend.userId, direction: 'outgoing', kind }, { video, rings: true })
    else beginCall(NO_CALL, roomId, { video })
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

    acceptCall(video = false) {
      const { incomingCall: ring, clearIncomingCall } = gateway.calls.get()
      if (!ring) return
      clearIncomingCall() // first: a ring during a call is declined as busy
      beginDmCall(
        { roomId: ring.roomId, withUserId: ring.from.userId, direction: 'incoming', kind: ring.kind },
        { video },
      )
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
      if (roomId && !isOpenOn(roomId)) beginCall({ kind: 'event', communityId, eventId }, roomId, { minimized: true })
    },
  }
}
