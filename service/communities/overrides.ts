// What a role is allowed or denied in one channel.
import { canEditRole } from '../../shared/communities/authority.ts'
import type { ChannelOverride } from '../../shared/frames/index.ts'
import { CHANNEL_SCOPED_PERMS, mixedMask, PERM } from '../../shared/permissions.ts'
import { id, optional, shaped } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { sendTo } from '../core/peers.ts'
import { updateRow } from '../store/table.ts'
import { holdsAny, presentIn, sees, visibleChannels } from './access.ts'
import { type Action, type Asked, channelFor, mayGrant, needing, roleFor } from './actors.ts'
import { audit } from './audit.ts'
import { changeCommunity } from './changes.ts'
import { IN_COMMUNITY, mask, ON_CHANNEL } from './checks.ts'
import { type Channel, channels } from './records.ts'

const overridesFrame = ({ communityId, id, overrides }: Channel) =>
  ({ type: 'channel-overrides', communityId, channelId: id, overrides }) as const

/** Stores it, or with two empty masks removes it, and tells those who may edit the channel's overrides. */
export function storeOverride(ctx: Context, before: Channel, { roleId, allow, deny }: ChannelOverride): void {
  const others = before.overrides.filter((each) => each.roleId !== roleId)
  const overrides = allow || deny ? [...others, { roleId, allow, deny }] : others
  const channel = updateRow(channels(ctx), before.id, { overrides })
  for (const viewer of presentIn(ctx, channel.communityId)) {
    if (holdsAny(viewer, PERM.MANAGE_ROLES) && sees(viewer, channel))
      sendTo(ctx, viewer.userId, overridesFrame(channel))
  }
}

export const setOverride: Action<Asked<'channel-set-override'>> = (ctx, actor, asked) => {
  const { channelId, roleId, base } = asked
  const channel = channelFor(ctx, actor, channelId)
  const role = roleFor(ctx, actor, roleId)
  if (!channel) return 'noChannel'
  if (!role) return 'noRole'
  if (!canEditRole(role, actor.scope)) return 'roleRank'
  if ((asked.allow | asked.deny) & ~CHANNEL_SCOPED_PERMS) return 'notForChannels'
  const stored = channel.overrides.find((each) => each.roleId === roleId) ?? { allow: 0, deny: 0 }
  // A right is allowed, denied or neither, so both masks change together.
  const own = base ? (asked.allow ^ (base.allow ?? 0)) | (asked.deny ^ (base.deny ?? 0)) : ~0
  const [allow, deny] = [mixedMask(own, asked.allow, stored.allow), mixedMask(own, asked.deny, stored.deny)]
  const changed = (stored.allow ^ allow) | (stored.deny ^ deny)
  if (!mayGrant(actor, changed)) return 'notGrantable'
  changeCommunity(ctx, channel.communityId, () => storeOverride(ctx, channel, { roleId, allow, deny }))
  if (changed) audit(ctx, actor, 'channel.override', channel, `For ${role.name}`)
}

const sendOfChannel: Action<{ channelId: string }> = (ctx, actor, { channelId }) => {
  const channel = channelFor(ctx, actor, channelId)
  if (!channel) return 'noChannel'
  actor.reply(overridesFrame(channel))
}

const sendAll: Action<unknown> = (ctx, actor) => {
  const listed = visibleChannels(ctx, actor).map(({ id, overrides }) => ({ channelId: id, overrides }))
  actor.reply({ type: 'community-overrides', communityId: actor.community.id, channels: listed })
}

export const channelOverrides: Domain = {
  frames: [
    on(
      'channel-set-override',
      { ...ON_CHANNEL, roleId: id, allow: mask, deny: mask, base: optional(shaped({ allow: mask, deny: mask })) },
      needing(PERM.MANAGE_ROLES, setOverride),
    ),
    on('channel-overrides-req', ON_CHANNEL, needing(PERM.MANAGE_ROLES, sendOfChannel)),
    on('community-overrides-req', IN_COMMUNITY, needing(PERM.MANAGE_ROLES, sendAll)),
  ],
}
