// Creating, changing, ordering and deleting channels.

import { MAX_CHANNEL_NAME_LEN, MAX_CHANNEL_TOPIC_LEN } from '../../shared/limits.ts'
import { PERM } from '../../shared/permissions.ts'
import { deleteThread } from '../chat/messages.ts'
import { flag, oneOf, optional, text } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { releaseChannelEvents } from '../events/changes.ts'
import { forgetEpochs } from '../media/epoch-records.ts'
import { updateRow } from '../store/table.ts'
import { type Action, type Asked, channelFor, nameOf, needing } from './actors.ts'
import { audit, detailOf } from './audit.ts'
import { changeCommunity } from './changes.ts'
import { IN_COMMUNITY, ids, ON_CHANNEL } from './checks.ts'
import { type Channel, channels, channelsOf } from './records.ts'

const KINDS = ['text', 'voice'] as const

export function addChannel(ctx: Context, fields: Pick<Channel, 'communityId' | 'kind' | 'name' | 'topic'>): Channel {
  const position = (channelsOf(ctx, fields.communityId).at(-1)?.position ?? -1) + 1
  const roomId = fields.kind === 'voice' ? newId(ctx, 'r') : undefined
  const channel = { ...fields, id: newId(ctx, 'ch'), position, roomId, overrides: [] }
  channels(ctx).set(channel.id, channel)
  return channel
}

export function dropChannel(ctx: Context, channelId: string): void {
  channels(ctx).delete(channelId)
  deleteThread(ctx, channelId)
  forgetEpochs(ctx, channelId)
}

export const createChannel: Action<Asked<'channel-create'>> = (ctx, actor, { kind, topic = '', ...asked }) => {
  const communityId = actor.community.id
  const name = nameOf(asked.name, MAX_CHANNEL_NAME_LEN)
  if (!name) return 'badName'
  if (topic.length > MAX_CHANNEL_TOPIC_LEN) return 'badTopic'
  changeCommunity(ctx, communityId, () => {
    audit(ctx, actor, 'channel.create', addChannel(ctx, { communityId, kind, name, topic: topic || undefined }))
  })
}

const update: Action<Asked<'channel-update'>> = (ctx, actor, asked) => {
  const channel = channelFor(ctx, actor, asked.channelId)
  if (!channel) return 'noChannel'
  const name = nameOf(asked.name ?? channel.name, MAX_CHANNEL_NAME_LEN)
  const topic = (asked.topic ?? channel.topic) || undefined
  if (!name) return 'badName'
  if (topic && topic.length > MAX_CHANNEL_TOPIC_LEN) return 'badTopic'
  const detail = detailOf(
    name !== channel.name && `Renamed from ${channel.name}`,
    topic !== channel.topic && 'New topic',
  )
  if (!detail) return
  changeCommunity(ctx, channel.communityId, () => updateRow(channels(ctx), channel.id, { name, topic }))
  audit(ctx, actor, 'channel.update', { id: channel.id, name }, detail)
}

const setAiPosts: Action<{ channelId: string; allow: boolean }> = (ctx, actor, { channelId, allow }) => {
  const channel = channelFor(ctx, actor, channelId)
  if (channel?.kind !== 'text') return 'noChannel'
  if (allow === (channel.aiPosts ?? false)) return
  changeCommunity(ctx, channel.communityId, () => updateRow(channels(ctx), channelId, { aiPosts: allow }))
  audit(ctx, actor, 'channel.update', channel, allow ? 'AI posts on' : 'AI posts off')
}

const remove: Action<{ channelId: string }> = (ctx, actor, { channelId }) => {
  const channel = channelFor(ctx, actor, channelId)
  if (!channel) return 'noChannel'
  const others = channelsOf(ctx, channel.communityId).filter(({ id }) => id !== channelId)
  if (!others.some(({ kind }) => kind === 'text')) return 'lastTextChannel'
  changeCommunity(ctx, channel.communityId, () => {
    releaseChannelEvents(ctx, channel)
    dropChannel(ctx, channelId)
  })
  audit(ctx, actor, 'channel.delete', channel)
}

/** The named channels of a kind share out their own places, so those that the actor can't see keep theirs. */
const reorder: Action<Asked<'channel-reorder'>> = (ctx, actor, { orderedChannelIds }) => {
  const named = [...new Set(orderedChannelIds)].flatMap((channelId) => channelFor(ctx, actor, channelId) ?? [])
  const moves = KINDS.flatMap((kind) => {
    const ordered = named.filter((channel) => channel.kind === kind)
    const places = ordered.map(({ position }) => position).sort((a, b) => a - b)
    return ordered.flatMap(({ id, position }, index) =>
      places[index] === position ? [] : { id, position: places[index] },
    )
  })
  if (moves.length === 0) return
  changeCommunity(ctx, actor.community.id, () => {
    for (const { id, position } of moves) updateRow(channels(ctx), id, { position })
  })
  audit(ctx, actor, 'community.update', {}, 'Reordered the channels')
}

export const channelSettings: Domain = {
  frames: [
    on(
      'channel-create',
      { ...IN_COMMUNITY, kind: oneOf(...KINDS), name: text, topic: optional(text) },
      needing(PERM.MANAGE_CHANNELS, createChannel),
    ),
    on(
      'channel-update',
      { ...ON_CHANNEL, name: optional(text), topic: optional(text) },
      needing(PERM.MANAGE_CHANNELS, update),
    ),
    on('channel-ai-set', { ...ON_CHANNEL, allow: flag }, needing(PERM.MANAGE_CHANNELS, setAiPosts)),
    on('channel-delete', ON_CHANNEL, needing(PERM.MANAGE_CHANNELS, remove)),
    on('channel-reorder', { ...IN_COMMUNITY, orderedChannelIds: ids }, needing(PERM.MANAGE_CHANNELS, reorder)),
  ],
}
