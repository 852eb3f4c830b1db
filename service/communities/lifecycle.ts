// Founding a community, handing it over, leaving it and dissolving it.

import { COMMUNITY_KINDS, type CommunityKind, DEFAULT_COMMUNITY_KIND } from '../../shared/communities/kinds.ts'
import { computeMaxRank } from '../../shared/communities/masks.ts'
import { DEFAULT_ROLE_COLOR } from '../../shared/communities/role-colors.ts'
import { MAX_COMMUNITY_NAME_LEN } from '../../shared/limits.ts'
import { CHANNEL_SCOPED_PERMS, PERM } from '../../shared/permissions.ts'
import { oneOf, optional, text } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { deleteEventsIn } from '../events/changes.ts'
import { removePicture } from '../pictures/uploads.ts'
import { updateRow } from '../store/table.ts'
import { deleteCompanyTime } from '../time/tables.ts'
import { type Action, type Asked, nameOf, needing } from './actors.ts'
import { audit, deleteAuditLog, personAsTarget } from './audit.ts'
import { bans, bansIn } from './bans.ts'
import { changeCommunity } from './changes.ts'
import { addChannel, dropChannel } from './channels.ts'
import { IN_COMMUNITY, ON_MEMBER } from './checks.ts'
import { invites, invitesIn } from './invites.ts'
import { addMembers, dropMember } from './members.ts'
import {
  type Channel,
  channelsOf,
  communities,
  everyoneRoleId,
  installs,
  installsIn,
  keyIn,
  type Member,
  memberOf,
  members,
  membersOf,
  roles,
  rolesOf,
} from './records.ts'
import { REFUSALS, refuse } from './refusals.ts'
import { communityList } from './views.ts'

/**
 * Only the name is required. An empty `channels` founds a community without channels, because the
 * defaults step in only when the field is missing.
 */
interface Founding {
  name: string
  kind?: CommunityKind
  channels?: readonly Pick<Channel, 'kind' | 'name' | 'topic'>[]
}

/**
 * The `& {}` takes undefined out of the optional field's type.
 */
const FIRST_CHANNELS: Founding['channels'] & {} = [
  { kind: 'text', name: 'general' },
  { kind: 'voice', name: 'General' },
]

/** At first everyone may take part, and only the owner moderates, manages and invites. */
const EVERYONE = {
  name: '@everyone',
  color: DEFAULT_ROLE_COLOR,
  rank: 0,
  permissions: CHANNEL_SCOPED_PERMS & ~PERM.MANAGE_MESSAGES,
  managed: true,
}

/** Returns the community's id. */
export function found(ctx: Context, ownerId: string, founding: Founding): string {
  const { name, kind = DEFAULT_COMMUNITY_KIND, channels = FIRST_CHANNELS } = founding
  const communityId = newId(ctx, 'co')
  // Derived from the community's id, so the role can be found again without a stored reference.
  const roleId = everyoneRoleId(communityId)
  communities(ctx).set(communityId, {
    id: communityId,
    name,
    kind,
    ownerId,
    showOwnerCrown: true,
    disabledFeatures: [],
  })
  roles(ctx).set(roleId, { ...EVERYONE, id: roleId, communityId })
  for (const channel of channels) addChannel(ctx, { ...channel, communityId })
  // The owner joins last, when the community, its role and its channels are all stored.
  addMembers(ctx, communityId, [ownerId])
  return communityId
}

function create(ctx: Context, caller: Caller, frame: Asked<'community-create'>) {
  // A missing or blank name becomes the default, and outer spaces go: ' Acme ' founds 'Acme'. If
  // `nameOf` gives nothing back, no community is made.
  const name = nameOf(frame.name?.trim() || 'New community', MAX_COMMUNITY_NAME_LEN)
  if (name) found(ctx, caller.userId, { name, kind: frame.kind })
  else refuse(caller, { type: 'community-create' }, REFUSALS.badName)
}

/**
 * Deleting the community's row takes nothing else along, so whatever is stored under its id has to
 * be removed here by hand. A new table with rows for communities needs its own line.
 */
const dissolve: Action<unknown> = (ctx, { community: { id } }) => {
  changeCommunity(ctx, id, () => {
    for (const { userId } of membersOf(ctx, id).reverse()) members(ctx).delete(keyIn(id, userId))
    for (const { botId } of installsIn(ctx, id)) installs(ctx).delete(keyIn(id, botId))
  })
  for (const channel of channelsOf(ctx, id)) dropChannel(ctx, channel.id)
  for (const role of rolesOf(ctx, id)) roles(ctx).delete(role.id)
  for (const { code } of invitesIn(ctx, id)) invites(ctx).delete(code)
  for (const { userId } of bansIn(ctx, id)) bans(ctx).delete(keyIn(id, userId))
  deleteCompanyTime(ctx, id)
  deleteAuditLog(ctx, id)
  deleteEventsIn(ctx, id)
  // Has to run before the next line, because the picture's address is read from the community's
  // own row.
  removePicture(ctx, communities(ctx).get(id)?.iconUrl)
  communities(ctx).delete(id)
}

/**
 * Handing over to someone outside is refused, while handing over to the present owner succeeds
 * without a change or a log entry. The old owner stays a member.
 */
const transfer: Action<{ userId: string }> = (ctx, actor, { userId }) => {
  const { id, ownerId } = actor.community
  if (!memberOf(ctx, id, userId)) return 'noMember'
  if (userId === ownerId) return
  changeCommunity(ctx, id, () => updateRow(communities(ctx), id, { ownerId: userId }))
  audit(ctx, actor, 'community.transfer', personAsTarget(ctx, userId))
}

/** The most senior of the others: the one with the highest role, and among equals the longest-standing. */
function successorOf(ctx: Context, communityId: string, ownerId: string): Member | undefined {
  const all = rolesOf(ctx, communityId)
  const rankOf = ({ roleIds }: Member) => computeMaxRank({ isOwner: false, roles: all, assignedRoleIds: roleIds })
  // `filter` makes a new array, so sorting leaves the order of `membersOf` alone. The sort is
  // stable, which keeps equals in that order, and with nobody left the result is undefined.
  return membersOf(ctx, communityId)
    .filter(({ userId }) => userId !== ownerId)
    .sort((a, b) => rankOf(b) - rankOf(a))[0]
}

/**
 * An owner can't simply go, as the community would be left without one. It is handed over first,
 * while the leaver still owns it, and only then does the membership end. Anyone else goes straight
 * to `dropMember`.
 */
const leave: Action<unknown> = (ctx, actor) => {
  const { community, userId } = actor
  if (actor.scope.isOwner) {
    const successor = successorOf(ctx, community.id, userId)
    // Returns at once, since the membership and the audit log are gone with the community.
    if (!successor) return dissolve(ctx, actor, {})
    // Can't be refused: the successor was picked from the members, and the leaving owner was left
    // out.
    transfer(ctx, actor, successor)
  }
  dropMember(ctx, community.id, userId)
  audit(ctx, actor, 'member.leave', personAsTarget(ctx, userId))
}

const sendList = (ctx: Context, caller: Caller) => caller.send(communityList(ctx, caller.userId))

/**
 * Leaving is open to any member, and `leave` itself looks at ownership before it calls `transfer`
 * or `dissolve`, so the owner check on those two frames isn't needed on that path. Creating needs
 * no right, as there is no community yet to hold one in.
 */
export const communityLifecycle: Domain = {
  frames: [
    on('community-create', { name: optional(text), kind: optional(oneOf(...COMMUNITY_KINDS)) }, create),
    on('community-leave', IN_COMMUNITY, needing('member', leave)),
    on('community-delete', IN_COMMUNITY, needing('owner', dissolve)),
    on('community-transfer-owner', ON_MEMBER, needing('owner', transfer)),
  ],
  greet: sendList,
  forBots: { greet: sendList },
}
