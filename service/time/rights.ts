// Who asks, and whose time they may read or write. The rules are the page's own `timeAbility`.
import { computeMaxRank } from '../../shared/communities/masks.ts'
import type { Ability, TimeActor, TimeSubject } from '../../shared/time/abilities.ts'
import { writeOnSubject } from '../../shared/time/abilities.ts'
import { type Access, accessOf, holdsAny } from '../communities/access.ts'
import type { Actor } from '../communities/actors.ts'
import { membersOf, rolesOf } from '../communities/records.ts'
import { REFUSALS } from '../communities/refusals.ts'
import type { Context } from '../core/context.ts'
import type { OfCompany, Who } from './tables.ts'

/** A member of a company, as an actor and as a subject. */
export interface Colleague extends Access, TimeActor, Who {}

export interface Asker extends Colleague, Pick<Actor, 'reply'> {}

/** Checks everything before it changes anything. Returns the text of its refusal, or nothing when it was done. */
export type TimeAction<Fields> = (ctx: Context, asker: Asker, asked: Fields) => string | undefined

export function colleagueFrom(ctx: Context, access: Access): Colleague {
  const { community, userId, roleIds, mask } = access
  const isOwner = userId === community.ownerId
  const maxRank = computeMaxRank({ isOwner, roles: rolesOf(ctx, community.id), assignedRoleIds: roleIds })
  return { ...access, communityId: community.id, perms: mask, isOwner, maxRank }
}

/** Undefined for an outsider and for a bot. */
export function colleagueOf(ctx: Context, { communityId }: OfCompany, userId: string): Colleague | undefined {
  const access = accessOf(ctx, communityId, userId)
  return access && !access.isBot ? colleagueFrom(ctx, access) : undefined
}

export const colleaguesIn = (ctx: Context, company: OfCompany): Colleague[] =>
  membersOf(ctx, company.communityId).flatMap(({ userId }) => colleagueOf(ctx, company, userId) ?? [])

export const asSubject = (member: Colleague, scheduleFrom: string | null = null): TimeSubject => ({
  ...member,
  scheduleFrom,
})

/** What the page would hide is refused as a missing right. */
export const refusalOf = ({ state, reason }: Ability): string | undefined =>
  state === 'hidden' ? REFUSALS.noRight : reason

export const mayWrite = (actor: Colleague, subject: Colleague, permission: number): boolean =>
  writeOnSubject(actor, subject, permission, '').state === 'enabled'

/** Nobody decides their own request. */
export const mayDecide = (actor: Colleague, subject: Colleague, permission: number): boolean =>
  actor.userId !== subject.userId && mayWrite(actor, subject, permission)

export const mayRead = (reader: Access, userId: string, permission: number): boolean =>
  reader.userId === userId || holdsAny(reader, permission)

type OnMember<Fields> = (ctx: Context, asker: Asker, member: Colleague, asked: Fields) => string | undefined

/** For a frame that reads the time of the member `userId`: one's own, or with the permission. */
export const readingMember =
  <Fields>(permission: number, action: OnMember<Fields>): TimeAction<Fields & { userId: string }> =>
  (ctx, asker, asked) => {
    if (!mayRead(asker, asked.userId, permission)) return REFUSALS.noRight
    const member = colleagueOf(ctx, asker, asked.userId)
    return member ? action(ctx, asker, member, asked) : REFUSALS.noMember
  }

/** For a frame that needs the permission and a higher rank than the member `userId` has. */
export const writingMember =
  <Fields>(
    permission: number,
    rankRefusal: string,
    action: OnMember<Fields>,
  ): TimeAction<Fields & { userId: string }> =>
  (ctx, asker, asked) => {
    const member = colleagueOf(ctx, asker, asked.userId)
    if (!member) return REFUSALS.noMember
    return refusalOf(writeOnSubject(asker, member, permission, rankRefusal)) ?? action(ctx, asker, member, asked)
  }
