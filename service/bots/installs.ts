// Letting a bot into a community, and what it may do there.
import { BOT_PERM_META } from '../../shared/communities/permission-labels.ts'
import { BOT_ALLOWED_PERMS, hasPerm, PERM } from '../../shared/permissions.ts'
import { type Action, type Asked, channelFor, mayGrant, needing } from '../communities/actors.ts'
import { audit, detailOf } from '../communities/audit.ts'
import { changeCommunity } from '../communities/changes.ts'
import { changedMask, IN_COMMUNITY, ids, MASK_SEEN, mask } from '../communities/checks.ts'
import { type Install, installs, keyIn } from '../communities/records.ts'
import { id, optional } from '../core/check.ts'
import { type Domain, on } from '../core/domain.ts'
import { bots } from './records.ts'

const describe = ({ permissions, scoped }: Install) =>
  detailOf(
    ...BOT_PERM_META.map(({ bit, label }) => hasPerm(permissions, bit) && label),
    scoped && 'Limited to channels',
  )

/** Without `channelIds` the bot's channels stay as they are. Only channels that the actor sees can be listed. */
export const installBot: Action<Asked<'community-bot-install'>> = (ctx, actor, asked) => {
  const { botId, channelIds, base } = asked
  const communityId = actor.community.id
  const bot = bots(ctx).get(botId)
  const before = installs(ctx).get(keyIn(communityId, botId))
  // Someone who changes the rights that they saw doesn't mean to let the bot in again.
  if (!bot || (!before && base?.permissions !== undefined)) return 'noBot'
  const permissions = changedMask(before?.permissions ?? 0, asked.permissions, base?.permissions)
  if (permissions & ~BOT_ALLOWED_PERMS) return 'notForBots'
  // Every member reads the member list without holding its bit.
  if (!mayGrant(actor, permissions & ~(before?.permissions ?? 0) & ~PERM.READ_MEMBERS)) return 'notGrantable'
  if (channelIds?.some((channelId) => channelFor(ctx, actor, channelId)?.kind !== 'text')) return 'noChannel'

  const listed = [...new Set(channelIds ?? before?.channelIds)]
  const install = { communityId, botId, permissions, scoped: listed.length > 0, channelIds: listed }
  changeCommunity(ctx, communityId, () => installs(ctx).set(keyIn(communityId, botId), install))
  audit(ctx, actor, before ? 'bot.update' : 'bot.install', bot, describe(install))
}

const uninstall: Action<{ botId: string }> = (ctx, actor, { botId }) => {
  const key = keyIn(actor.community.id, botId)
  if (!installs(ctx).has(key)) return 'noBot'
  changeCommunity(ctx, actor.community.id, () => installs(ctx).delete(key))
  audit(ctx, actor, 'bot.uninstall', bots(ctx).get(botId))
}

export const botInstalls: Domain = {
  frames: [
    on(
      'community-bot-install',
      { ...IN_COMMUNITY, botId: id, permissions: mask, channelIds: optional(ids), base: MASK_SEEN },
      needing(PERM.MANAGE_COMMUNITY, installBot),
    ),
    on('community-bot-uninstall', { ...IN_COMMUNITY, botId: id }, needing(PERM.MANAGE_COMMUNITY, uninstall)),
  ],
}
