// Kicks and bans. A timed kick is a ban with an end.
import { KICK_LOCKOUT_PRESETS, lockoutRemainingText } from '../../shared/communities/invite-refusals.ts'
import type { CommunityBanEntry } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { accountOf, accounts } from '../accounts/accounts.ts'
import { optional } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { sendTo } from '../core/peers.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'
import { holdsAny, presentIn } from './access.ts'
import { type Action, type Asked, needing } from './actors.ts'
import { audit, personAsTarget } from './audit.ts'
import { IN_COMMUNITY, ON_MEMBER, whole } from './checks.ts'
import { dropMember } from './members.ts'
import { keyIn, memberOf } from './records.ts'

type Ban = Readonly<Pick<CommunityBanEntry, 'userId' | 'createdAt' | 'expiresAt'> & { communityId: string }>

const MAX_LOCKOUT_MS = Math.max(...KICK_LOCKOUT_PRESETS.map(({ ms }) => ms))
const MODERATORS = PERM.KICK | PERM.BAN

export const bans = storedTable<Ban>('community-bans')
export const bansIn = groupIndex(bans, (ban) => ban.communityId)

/** Undefined also when a timed kick has run out. */
export function runningBan(ctx: Context, communityId: string, userId: string): Ban | undefined {
  const ban = bans(ctx).get(keyIn(communityId, userId))
  return ban && (ban.expiresAt ?? Infinity) > ctx.clock.now() ? ban : undefined
}

function banList(ctx: Context, communityId: string) {
  const listed = bansIn(ctx, communityId)
    .filter(({ userId }) => runningBan(ctx, communityId, userId))
    .sort((a, b) => b.createdAt - a.createdAt)
    .map(({ userId, createdAt, expiresAt }): CommunityBanEntry => {
      const { displayName, discriminator, avatarAccent, avatarUrl } = accountOf(ctx, userId)
      return { userId, displayName, discriminator, avatarAccent, avatarUrl, createdAt, expiresAt }
    })
  return { type: 'community-bans', communityId, bans: listed } as const
}

function announceBans(ctx: Context, communityId: string) {
  for (const viewer of presentIn(ctx, communityId)) {
    if (holdsAny(viewer, MODERATORS)) sendTo(ctx, viewer.userId, banList(ctx, communityId))
  }
}

function keepOut(ctx: Context, communityId: string, userId: string, forMs?: number) {
  const createdAt = ctx.clock.now()
  const expiresAt = forMs === undefined ? null : createdAt + forMs
  bans(ctx).set(keyIn(communityId, userId), { communityId, userId, createdAt, expiresAt })
  announceBans(ctx, communityId)
}

const kick: Action<Asked<'community-remove-member'>> = (ctx, actor, { userId, lockoutMs = 0 }) => {
  const communityId = actor.community.id
  const member = memberOf(ctx, communityId, userId)
  if (!member) return 'noMember'
  if (!actor.scope.outranksMember(member)) return 'memberRank'
  if (lockoutMs < 0 || lockoutMs > MAX_LOCKOUT_MS) return 'badValue'
  dropMember(ctx, communityId, userId)
  if (lockoutMs) keepOut(ctx, communityId, userId, lockoutMs)
  const detail = lockoutMs ? `For ${lockoutRemainingText(lockoutMs, 0)}` : undefined
  audit(ctx, actor, 'member.kick', personAsTarget(ctx, userId), detail)
}

/** Also for someone who has left already. */
export const ban: Action<{ userId: string }> = (ctx, actor, { userId }) => {
  const communityId = actor.community.id
  const member = memberOf(ctx, communityId, userId)
  if (!accounts(ctx).has(userId)) return 'noMember'
  if (member && !actor.scope.outranksMember(member)) return 'memberRank'
  if (runningBan(ctx, communityId, userId)?.expiresAt === null) return
  if (member) dropMember(ctx, communityId, userId)
  keepOut(ctx, communityId, userId)
  audit(ctx, actor, 'member.ban', personAsTarget(ctx, userId))
}

const lift: Action<{ userId: string }> = (ctx, actor, { userId }) => {
  const communityId = actor.community.id
  const running = runningBan(ctx, communityId, userId)
  const isBan = running?.expiresAt === null
  if (isBan && !holdsAny(actor, PERM.BAN)) return 'noRight'
  bans(ctx).delete(keyIn(communityId, userId))
  announceBans(ctx, communityId)
  if (running)
    audit(ctx, actor, 'member.unban', personAsTarget(ctx, userId), isBan ? 'Lifted a ban' : 'Ended a timed kick')
}

const sendBans: Action<unknown> = (ctx, { community, reply }) => void reply(banList(ctx, community.id))

export const communityBans: Domain = {
  frames: [
    on('community-remove-member', { ...ON_MEMBER, lockoutMs: optional(whole) }, needing(PERM.KICK, kick)),
    on('community-ban', ON_MEMBER, needing(PERM.BAN, ban)),
    on('community-unban', ON_MEMBER, needing(MODERATORS, lift)),
    on('community-bans-req', IN_COMMUNITY, needing(MODERATORS, sendBans)),
  ],
}
