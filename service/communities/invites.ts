// Invite links. A peek and an accept pass the same checks.
import { randomInt } from 'node:crypto'
import { featureOff } from '../../shared/communities/features.ts'
import {
  type InviteRejectReason,
  inviteRejectSentence,
  lockoutRemainingText,
} from '../../shared/communities/invite-refusals.ts'
import { extractInviteCode, inviteSpent } from '../../shared/communities/invites.ts'
import { DAY_MS } from '../../shared/days.ts'
import type { CommunityInviteLink, InviteLimits } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { LINK_SCHEME } from '../../shared/product.ts'
import { plural } from '../../shared/text.ts'
import { id, optional } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { get, type Request } from '../core/http.ts'
import { page } from '../core/page.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'
import { holdsAny, presentIn } from './access.ts'
import { type Action, needing } from './actors.ts'
import { audit, detailOf, personAsTarget } from './audit.ts'
import { runningBan } from './bans.ts'
import { IN_COMMUNITY, whole } from './checks.ts'
import { addMembers } from './members.ts'
import { type Community, communities, memberOf, membersOf } from './records.ts'
import { refuse } from './refusals.ts'

/** A revoked link is kept, so that its code can say so. */
type Invite = Readonly<CommunityInviteLink & { communityId: string; revoked?: true }>

/**
 * All capitals and digits, which is why `verdictOn` can raise a typed code to upper case before it
 * looks it up.
 */
const CODE_SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789' // none that can be taken for another
/**
 * With 32 signs to choose from, ten of them make 2^50 possible codes.
 */
const CODE_LEN = 10
/**
 * In seconds, like `expiresIn`: 31,536,000.
 */
const MAX_LIFE_SEC = (365 * DAY_MS) / 1000
/** While invites are switched off nobody holds INVITE, and managers must still be able to revoke links. */
const KEEPERS = PERM.INVITE | PERM.MANAGE_COMMUNITY

/**
 * Keyed by the code itself.
 */
export const invites = storedTable<Invite>('community-invites')
export const invitesIn = groupIndex(invites, (invite) => invite.communityId)

/** Newest first. */
function inviteList(ctx: Context, communityId: string) {
  // Links that are used up or past their time stay listed; only revoked ones are left out. The
  // community's id stands once on the frame, so each link drops its own.
  const listed = invitesIn(ctx, communityId)
    .filter(({ revoked }) => !revoked)
    .map(({ communityId: _, ...link }) => link)
  // `reverse` works in place, which is fine here because `map` has just made a new array.
  return { type: 'community-invites', communityId, invites: listed.reverse() } as const
}

/**
 * Sends the whole list again after each change, but only to those who may invite or manage, since
 * a code is all it takes to join.
 */
function announceInvites(ctx: Context, communityId: string) {
  for (const viewer of presentIn(ctx, communityId)) {
    if (holdsAny(viewer, KEEPERS)) sendTo(ctx, viewer.userId, inviteList(ctx, communityId))
  }
}

/** Returns the code. */
export function addInvite(ctx: Context, communityId: string, { maxUses, expiresIn }: InviteLimits): string {
  const code = Array.from({ length: CODE_LEN }, () => CODE_SIGNS[randomInt(CODE_SIGNS.length)]).join('')
  const createdAt = ctx.clock.now()
  // No `expiresIn` means that the link never runs out. Otherwise seconds become milliseconds: 60
  // gives `createdAt` + 60,000.
  const expiresAt = expiresIn === undefined ? undefined : createdAt + expiresIn * 1000
  invites(ctx).set(code, { code, communityId, uses: 0, maxUses, createdAt, expiresAt })
  // Comes after the row is stored, so that the list sent out already holds the new link.
  announceInvites(ctx, communityId)
  return code
}

// The audit log never names a code: its readers may not be allowed to invite.
const create: Action<InviteLimits> = (ctx, actor, { maxUses, expiresIn }) => {
  // A missing limit counts as 1 and passes, so both are optional. Zero and negative numbers are
  // refused, and so is a life of 31,536,001 seconds, one more than the longest.
  if ((maxUses ?? 1) < 1 || (expiresIn ?? 1) < 1 || (expiresIn ?? 1) > MAX_LIFE_SEC) return 'badValue'
  addInvite(ctx, actor.community.id, { maxUses, expiresIn })
  // A limit that wasn't set gives false in place of its phrase. With 0 as the present time, the
  // time remaining is the link's whole life.
  const detail = detailOf(
    maxUses !== undefined && plural(maxUses, 'use'),
    expiresIn !== undefined && `Expires after ${lockoutRemainingText(expiresIn * 1000, 0)}`,
  )
  audit(ctx, actor, 'invite.create', {}, detail)
}

const revoke: Action<{ code: string }> = (ctx, actor, { code }) => {
  const invite = invites(ctx).get(code)
  // An unknown code and a link of another community get the same answer, so nobody learns here
  // that a code exists elsewhere.
  if (invite?.communityId !== actor.community.id) return 'noInvite'
  updateRow(invites(ctx), code, { revoked: true })
  announceInvites(ctx, invite.communityId)
  // Revoking a link again sends the list once more but adds no second entry to the log.
  if (!invite.revoked) audit(ctx, actor, 'invite.revoke')
}

/**
 * An action's return value names a refusal, so `void` discards whatever `reply` returns.
 */
const sendInvites: Action<unknown> = (ctx, { community, reply }) => void reply(inviteList(ctx, community.id))

/**
 * A member's verdict is valid but has a reason: `peek` still shows the community, while `accept`
 * refuses.
 */
type Verdict =
  | { valid: true; invite: Invite; community: Community; reason?: 'already-member' }
  | { valid: false; reason: InviteRejectReason; lockedUntil?: number }

/**
 * The order decides which reason is given. Revoked comes before membership, so even members hear
 * of it; membership comes before the other checks, so a member of a paused community still gets
 * `already-member`.
 */
function verdictOn(ctx: Context, userId: string, code: string): Verdict {
  const invite = invites(ctx).get(code.toUpperCase())
  // A link whose community is gone counts as an unknown code.
  const community = invite && communities(ctx).get(invite.communityId)
  if (!invite || !community) return { valid: false, reason: 'invalid' }
  if (invite.revoked) return { valid: false, reason: 'revoked' }
  if (memberOf(ctx, community.id, userId)) return { valid: true, invite, community, reason: 'already-member' }
  const ban = runningBan(ctx, community.id, userId)
  // A ban with an end is a lockout and tells when it ends; one without an end is a plain ban.
  if (ban)
    return { valid: false, reason: ban.expiresAt ? 'locked-out' : 'banned', lockedUntil: ban.expiresAt ?? undefined }
  // Whether the link is spent is asked before whether invites are paused, so a link that is both
  // reads as expired or used up. If neither holds, `reason` is false and the link is good.
  const reason = inviteSpent(invite, ctx.clock.now()) ?? (featureOff(community.disabledFeatures, 'invites') && 'paused')
  return reason ? { valid: false, reason } : { valid: true, invite, community }
}

/** A link that admits nobody tells nothing of its community. */
function peek(ctx: Context, caller: Caller, { code }: { code: string }) {
  const verdict = verdictOn(ctx, caller.userId, code)
  // A refused verdict holds only its reason and perhaps a time, so it can be spread whole. The
  // good one also carries the invite and community rows, hence the fields picked one by one below.
  if (!verdict.valid) return caller.send({ type: 'community-invite-info', code, ...verdict })
  const { id: communityId, name, iconAccent, iconUrl } = verdict.community
  const card = { communityId, name, iconAccent, iconUrl, memberCount: membersOf(ctx, communityId).length }
  caller.send({ type: 'community-invite-info', code, valid: true, reason: verdict.reason, ...card })
}

function accept(ctx: Context, caller: Caller, frame: { code: string }) {
  const { userId } = caller
  const verdict = verdictOn(ctx, userId, frame.code)
  if (!verdict.valid || verdict.reason) {
    const lockedUntil = verdict.valid ? undefined : verdict.lockedUntil
    return refuse(caller, frame, inviteRejectSentence(verdict.reason, lockedUntil, ctx.clock.now()))
  }
  const { invite, community } = verdict
  // Nothing is awaited between the verdict and this count, so two people can't both take the last
  // use: with `maxUses` 1 the first makes `uses` 1, and the second is told that the link is used
  // up.
  updateRow(invites(ctx), invite.code, { uses: invite.uses + 1 })
  addMembers(ctx, community.id, [userId])
  // Follows the count and the new membership, so managers see the member first and then the link
  // with its raised `uses`.
  announceInvites(ctx, community.id)
  audit(ctx, { community, userId }, 'member.join', personAsTarget(ctx, userId))
}

/** What a browser shows for an invite link. Only the app learns whether the code is good. */
const landingPage = (_: Context, { url }: Request) =>
  page(
    'You are invited',
    `<p><a href="${LINK_SCHEME}://invite/${extractInviteCode(url.pathname)}">Open in Palvorin</a></p>
<p>If nothing opens, copy this page’s address, press + beside your communities in Palvorin, and choose “Join with a code”.</p>`,
  )

/**
 * Creating takes INVITE alone, so it stops while invites are off, though listing and revoking go
 * on. Peek and accept ask for no right, since whoever uses them needn't be a member yet.
 */
export const communityInvites: Domain = {
  frames: [
    on(
      'community-invite-create',
      { ...IN_COMMUNITY, maxUses: optional(whole), expiresIn: optional(whole) },
      needing(PERM.INVITE, create),
    ),
    on('community-invite-list', IN_COMMUNITY, needing(KEEPERS, sendInvites)),
    on('community-invite-revoke', { ...IN_COMMUNITY, code: id }, needing(KEEPERS, revoke)),
    on('community-invite-peek', { code: id }, peek),
    on('community-invite-accept', { code: id }, accept),
  ],
  routes: [get('/invite/*', landingPage)],
}
