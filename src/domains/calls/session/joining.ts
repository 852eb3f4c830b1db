// Each way in which a person starts or joins a call.
import { isolate } from '../../../../shared/bidi.ts'
import type { CallKind, ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import { type CallLogContext, concludedCallLog } from '../call-log.ts'
import { isOver, NO_CALL } from '../state.ts'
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
  const { beginCall, growInto, inviteToCurrentCall, isOpenOn, leave } = lifecycle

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
    // Whoever is rung back into a call that has grown reads what the others read.
    const grown = Object.values(gateway.groups.get().groups).find((group) => group.roomId === roomId)
    if (grown) growInto(grown.id)
  }

  /** Only members can enter a community's call. Null for one of them, and while they aren't known. */
  function whyKeptOut({ userId, displayName }: Friend): string | null {
    const { binding } = get()
    if (!('communityId' in binding)) return null
    const { communities, communityRosters } = gateway.communities.get()
    const [community, roster] = [communities[binding.communityId], communityRosters[binding.communityId]]
    if (!community || !roster || roster[userId]) return null
    const place = binding.kind === 'voice' ? 'voice channel' : 'meeting'
    return `${isolate(displayName)} isn’t in ${isolate(community.name)}, so they can’t join this ${place}. To call them, hang up first.`
  }

  return {
    /** Starts a call without ringing anyone. */
    startCallSolo: () => startCall(),

    /** Rings the friend into the open call, or else into a new one. */
    onFriendCall(friend: Friend, kind: CallKind = 'voice') {
      if (isOver(get())) leave()
      if (get().view !== 'call') return startCall(friend, kind)
      const refusal = whyKeptOut(friend)
      if (refusal) return toast(refusal, 'warn')
      inviteToCurrentCall(friend.userId, kind)
      const company = get().peerCount > 0 ? ' Everyone in this call will hear you both.' : ''
      toast(`Calling ${isolate(friend.displayName)}…${company}`, 'info')
    },

    acceptCall: (video = false) => accept({ video }),

    /** The call goes on in the caller's room, with the same switches. */
    moveToCaller() {
      const { log } = get()
      const { camOn: video } = line.switches()
      const entry = log?.connectedAt ? concludedCallLog(log, steadyNow()) : null
      if (entry) gateway.calls.get().sendCallLog(entry)
      accept({ video, minimized: options().foreground.callMinimized })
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
      beginCall({ kind: 'event', communityId, eventId }, roomId, { minimized: true })
    },
  }
}
