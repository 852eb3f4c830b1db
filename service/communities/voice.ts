// Who is in which voice channel. It lasts as long as the connection that joined.
import { hasPerm, PERM } from '../../shared/permissions.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { usersInRoom } from '../rooms/members.ts'
import { transientTable } from '../store/table.ts'
import { accessesOf, presentIn, sees, visibleChannels } from './access.ts'
import { channelFor, needing } from './actors.ts'
import { ON_CHANNEL } from './checks.ts'
import { type Channel, channels } from './records.ts'
import type { Refusal } from './refusals.ts'

/** By user id: a person is in one voice channel at most. */
const places = transientTable<{ channelId: string; caller?: Caller }>()

const participantsOf = (ctx: Context, channel: Channel) =>
  [...places(ctx)].flatMap(([userId, { channelId }]) => (channelId === channel.id ? userId : []))

const voiceState = (ctx: Context, channel: Channel) => ({
  type: 'voice-state' as const,
  communityId: channel.communityId,
  channelId: channel.id,
  participantIds: participantsOf(ctx, channel),
})

function announce(ctx: Context, channel: Channel) {
  for (const viewer of presentIn(ctx, channel.communityId)) {
    if (sees(viewer, channel)) sendTo(ctx, viewer.userId, voiceState(ctx, channel))
  }
}

/** One frame for each of these channels that is occupied. */
export function sendVoiceStates(ctx: Context, among: Channel[], send: Caller['send']): void {
  for (const channel of among) if (participantsOf(ctx, channel).length > 0) send(voiceState(ctx, channel))
}

export function leaveVoice(ctx: Context, userId: string, channelId: string): void {
  if (places(ctx).get(userId)?.channelId !== channelId) return
  places(ctx).delete(userId)
  const channel = channels(ctx).get(channelId)
  if (channel) announce(ctx, channel)
}

export function enterVoice(ctx: Context, userId: string, channel: Channel, caller?: Caller): void {
  const previous = places(ctx).get(userId)
  if (previous && previous.channelId !== channel.id) leaveVoice(ctx, userId, previous.channelId)
  places(ctx).set(userId, { channelId: channel.id, caller })
  announce(ctx, channel)
}

const joinFrom = (caller: Caller) =>
  needing('member', (ctx, actor, { channelId }: { channelId: string }): Refusal | undefined => {
    const channel = channelFor(ctx, actor, channelId)
    if (channel?.kind !== 'voice') return 'noChannel'
    // The room outlasts a dropped gateway connection: whoever is still in it starts nothing, and must be listed.
    const isRunning = participantsOf(ctx, channel).length > 0 || usersInRoom(ctx, channel.roomId ?? '').length > 0
    const needed = isRunning ? PERM.JOIN_CALL : PERM.START_CALL
    if (!hasPerm(actor.maskIn(channel), needed)) return 'noRight'
    enterVoice(ctx, actor.userId, channel, caller)
  })

export const voice: Domain = {
  frames: [
    on('voice-join', ON_CHANNEL, (ctx, caller, frame) => joinFrom(caller)(ctx, caller, frame)),
    on('voice-leave', ON_CHANNEL, (ctx, caller, { channelId }) => {
      // The call may have moved on to another device of this person.
      const { caller: holder = caller } = places(ctx).get(caller.userId) ?? {}
      if (holder === caller) leaveVoice(ctx, caller.userId, channelId)
    }),
  ],
  greet(ctx, { userId, send }) {
    for (const access of accessesOf(ctx, userId)) sendVoiceStates(ctx, visibleChannels(ctx, access), send)
  },
  farewell(ctx, caller) {
    const place = places(ctx).get(caller.userId)
    if (place?.caller === caller) leaveVoice(ctx, caller.userId, place.channelId)
  },
}
