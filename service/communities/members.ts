// The roster: joining it, leaving it, and the members' positions in a company.
import type { MemberPosition } from '../../shared/frames/index.ts'
import { MAX_POSITION_DEPARTMENT_LEN, MAX_POSITION_TITLE_LEN } from '../../shared/limits.ts'
import { PERM } from '../../shared/permissions.ts'
import { accountOf } from '../accounts/accounts.ts'
import { id, optional, orNull, text } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { sendTo } from '../core/peers.ts'
import { updateRow } from '../store/table.ts'
import { joinWithTime } from '../time/returns.ts'
import { presentIn } from './access.ts'
import { type Action, type Asked, needing } from './actors.ts'
import { changeCommunity } from './changes.ts'
import { IN_COMMUNITY, ON_MEMBER } from './checks.ts'
import { keyIn, type Member, memberOf, members, membersOf } from './records.ts'
import { announceMember, rosterMember } from './views.ts'

export function addMembers(ctx: Context, communityId: string, userIds: readonly string[]): void {
  const added = userIds.map((userId): Member => ({ communityId, userId, roleIds: [] }))
  joinWithTime(ctx, { communityId }, userIds, () => {
    changeCommunity(ctx, communityId, () => {
      for (const member of added) members(ctx).set(keyIn(communityId, member.userId), member)
    })
    for (const { userId } of presentIn(ctx, communityId)) {
      const listed = added.map((member) => rosterMember(ctx, member, userId))
      sendTo(ctx, userId, { type: 'community-member-delta', communityId, added: listed })
    }
  })
}

const storePosition = (ctx: Context, { communityId, userId }: Member, position: MemberPosition) =>
  announceMember(ctx, updateRow(members(ctx), keyIn(communityId, userId), { position }))

/** Their roles go with them; those who reported to them have no manager afterwards. */
export function dropMember(ctx: Context, communityId: string, leaverId: string): void {
  changeCommunity(ctx, communityId, () => members(ctx).delete(keyIn(communityId, leaverId)))
  for (const { userId } of presentIn(ctx, communityId)) {
    sendTo(ctx, userId, { type: 'community-member-delta', communityId, removedIds: [leaverId] })
  }
  for (const member of membersOf(ctx, communityId)) {
    if (member.position?.managerId === leaverId)
      storePosition(ctx, member, { ...member.position, managerId: undefined })
  }
}

const isDay = (day: string) => /^\d{4}-\d\d-\d\d$/.test(day) && new Date(day).toJSON()?.startsWith(day)

function reportsTo(ctx: Context, { communityId, userId }: Member, startId: string): boolean {
  const chain = new Set([startId])
  for (const id of chain) chain.add(memberOf(ctx, communityId, id)?.position?.managerId ?? id)
  return chain.has(userId)
}

export const setPosition: Action<Asked<'community-member-position-set'>> = (ctx, actor, patch) => {
  const { community } = actor
  const member = memberOf(ctx, community.id, patch.userId)
  if (community.kind !== 'company') return 'notCompany'
  if (!member) return 'noMember'
  if (member.userId !== actor.userId && !actor.scope.outranksMember(member)) return 'memberRank'
  const next = (field: keyof MemberPosition) =>
    (patch[field] === undefined ? member.position?.[field] : patch[field]?.trim()) || undefined
  const position = {
    title: next('title'),
    department: next('department'),
    managerId: next('managerId'),
    startDate: next('startDate'),
  }
  const { title = '', department = '', managerId, startDate } = position
  if (title.length > MAX_POSITION_TITLE_LEN || department.length > MAX_POSITION_DEPARTMENT_LEN) return 'badValue'
  if (managerId === member.userId || (startDate && !isDay(startDate))) return 'badValue'
  if (managerId && !memberOf(ctx, community.id, managerId)) return 'noMember'
  if (managerId && reportsTo(ctx, member, managerId)) return 'managerLoop'
  storePosition(ctx, member, position)
}

const sendRoster: Action<unknown> = (ctx, { community, userId, reply }) => {
  const listed = membersOf(ctx, community.id).map((member) => rosterMember(ctx, member, userId))
  reply({ type: 'community-roster', communityId: community.id, members: listed })
}

/** A bot gets ids and names only. */
const sendNames: Action<unknown> = (ctx, { community, reply }) => {
  const listed = membersOf(ctx, community.id).map(({ userId }) => ({
    userId,
    displayName: accountOf(ctx, userId).displayName,
    roleIds: [],
    status: 'offline' as const,
  }))
  reply({ type: 'community-roster', communityId: community.id, members: listed })
}

const cleared = optional(orNull(text))

export const communityMembers: Domain = {
  frames: [
    on('community-roster-req', IN_COMMUNITY, needing('member', sendRoster)),
    on(
      'community-member-position-set',
      { ...ON_MEMBER, title: cleared, department: cleared, managerId: optional(orNull(id)), startDate: cleared },
      needing(PERM.MANAGE_ORG, setPosition),
    ),
  ],
  forBots: { frames: [on('community-roster-req', IN_COMMUNITY, needing(PERM.READ_MEMBERS, sendNames))] },
}
