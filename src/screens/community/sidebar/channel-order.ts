import type { ChannelKind, ChannelRecord } from '../../../../shared/frames/index.ts'

type Channels = readonly ChannelRecord[]

export const channelsOfKind = (channels: Channels, kind: ChannelKind): ChannelRecord[] =>
  channels.filter((channel) => channel.kind === kind).sort((a, b) => a.position - b.position)

/** Puts `moved` directly above `target`; a list that lacks them stays as it is. */
const reorderWithin = (list: Channels, moved: ChannelRecord, target: ChannelRecord): Channels =>
  list.filter((channel) => channel !== moved).flatMap((channel) => (channel === target ? [moved, target] : channel))

/** Every channel's id, text channels first; null for a move that isn't possible. */
export function orderAfterDrop(channels: Channels, movedId?: string, targetId?: string): string[] | null {
  const [moved, target] = [movedId, targetId].map((id) => channels.find((channel) => channel.id === id))
  if (!moved || !target || moved === target || moved.kind !== target.kind) return null
  return (['text', 'voice'] as const)
    .flatMap((kind) => reorderWithin(channelsOfKind(channels, kind), moved, target))
    .map(({ id }) => id)
}

/** One place up (-1) or down (1) among the channels of its kind. */
export function orderAfterStep(channels: Channels, { id, kind }: ChannelRecord, step: -1 | 1): string[] | null {
  const list = channelsOfKind(channels, kind)
  const neighbourId = list[list.findIndex((channel) => channel.id === id) + step]?.id
  return step < 0 ? orderAfterDrop(channels, id, neighbourId) : orderAfterDrop(channels, neighbourId, id)
}
