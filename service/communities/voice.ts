// Who is in which voice channel. It lasts as long as the connection that joined.
import { featureOff } from '../../shared/communities/features.ts'
import { hasPerm, PERM } from '../../shared/permissions.ts'
import { mayReturn } from '../calls/admission.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { usersInRoom } from '../rooms/members.ts'
import { transientTable } from '../store/table.ts'
import { accessesOf, presentIn, sees, visibleChannels } from './access.ts'
import { channelFor, needing } from './actors.ts'
import { ON_CHANNEL } from './checks.ts'
import { type Channel, channels, channelsOf, communities } from './records.ts'
import type { Refusal } from './refusals.ts'

/** By login: each device is in one voice channel at most. */
const places = transientTable<{ userId: string; channelId: string; caller?: Caller }>()

const isVoiceOff = (ctx: Context, communityId: string) =>
  featureOff(communities(ctx).get(communityId)?.disabledFeatures, 'voice')

/**
 * A person is listed for as long as any of their devices is there. While voice is off the calls go on, but are on no
 * list.
 */
function participantsOf(ctx: Context, { id, communityId }: Channel): string[] {
  if (isVoiceOff(ctx, communityId)) return []
  return [...new Set([...places(ctx).values()].flatMap(({ userId, channelId }) => (channelId === id ? userId : [])))]
}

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

/** Tells of the calls that come back on the list, or leave it, when `work` switches voice on or off. */
export function watchVoice(ctx: Context, communityId: string): () => void {
  const wasOff = isVoiceOff(ctx, communityId)
  return () => {
    if (isVoiceOff(ctx, communityId) === wasOff) return
    const occupied = new Set([...places(ctx).values()].map(({ channelId }) => channelId))
    for (const channel of channelsOf(ctx, communityId)) if (occupied.has(channel.id)) announce(ctx, channel)
  }
}

function leaveFrom(ctx: Context, sessionId: string) {
  const place = places(ctx).get(sessionId)
  if (!place) return
  places(ctx).delete(sessionId)
  const channel = channels(ctx).get(place.channelId)
  if (channel && !participantsOf(ctx, channel).includes(place.userId)) announce(ctx, channel)
}

/** With all devices. */
export function leaveVoice(ctx: Context, userId: string, channelId: string): void {
  for (const [sessionId, place] of [...places(ctx)]) {
    if (place.userId === userId && place.channelId === channelId) leaveFrom(ctx, sessionId)
  }
}

export function enterVoice(ctx: Context, userId: string, channel: Channel, caller?: Caller): void {
  const sessionId = caller?.sessionId ?? userId
  if (places(ctx).get(sessionId)?.channelId !== channel.id) leaveFrom(ctx, sessionId)
  places(ctx).set(sessionId, { userId, channelId: channel.id, caller })
  announce(ctx, channel)
}

const joinFrom = (caller: Caller) =>
  needing('member', (ctx, actor, { channelId }: { channelId: string }): Refusal | undefined => {
    const channel = channelFor(ctx, actor, channelId)
    if (channel?.kind !== 'voice') return 'noChannel'
    // The room outlasts a dropped gateway connection: whoever is still in it starts nothing, and must be listed.
    const { roomId = '' } = channel
    const returns = mayReturn(ctx, actor.userId, roomId)
    const isRunning = returns || participantsOf(ctx, channel).length > 0 || usersInRoom(ctx, roomId).length > 0
    const needed = isRunning ? PERM.JOIN_CALL : PERM.START_CALL
    if (!returns && !hasPerm(actor.maskIn(channel), needed)) return 'noRight'
    enterVoice(ctx, actor.userId, channel, caller)
  })

export const voice: Domain = {
  frames: [
    on('voice-join', ON_CHANNEL, (ctx, caller, frame) => joinFrom(caller)(ctx, caller, frame)),
    on('voice-leave', ON_CHANNEL, (ctx, { sessionId }, { channelId }) => {
      if (places(ctx).get(sessionId)?.channelId === channelId) leaveFrom(ctx, sessionId)
    }),
  ],
  greet(ctx, { userId, send }) {
    for (const access of accessesOf(ctx, userId)) sendVoiceStates(ctx, visibleChannels(ctx, access), send)
  },
  farewell(ctx, caller) {
    // The login may have a newer connection, which has joined again.
    if (places(ctx).get(caller.sessionId)?.caller === caller) leaveFrom(ctx, caller.sessionId)
  },
}
