/*
 * Checks how rights are worked out, from a member's roles through channel overrides to what they
 * may grant, edit or read. Most of the role tests share one ladder of roles, whose ranks and bits
 * are chosen so that rank, id and list order would each give a different answer. Changing a role
 * there shifts the expected masks of several tests.
 */
import { expect, test } from 'vitest'
import { ALL_PERMS, channelPermsFrom, PERM } from '../permissions.ts'
import { mayReadAuditAction, parseAuditAction } from './audit.ts'
import { assignableRoles, grantScopeOf, memberAssignBlock } from './authority.ts'
import { bitsLostByRoleEdit, botActsInChannel, computeChannelPerms, rolePermRowState } from './masks.ts'
import { permSectionsFor } from './permission-labels.ts'
import { everyoneRole, roleOf } from './test-records.ts'

const { VIEW, POST, KICK, BAN, ADMINISTRATOR } = PERM
/**
 * `b` and `a` share rank 2 and stand in reverse id order, so a tie must be settled by id. Bit 30
 * on `a` lies outside ALL_PERMS and should vanish from results. `admin` ranks lowest of the
 * assigned roles, which shows that rank and permissions are separate.
 */
const roles = [
  roleOf('high', 3, BAN),
  roleOf('b', 2, KICK),
  roleOf('a', 2, KICK | (1 << 30)),
  roleOf('admin', 1, ADMINISTRATOR),
  everyoneRole(VIEW | POST),
]
const allow = (roleId: string) => ({ roleId, allow: POST, deny: 0 })
const deny = (roleId: string) => ({ roleId, allow: 0, deny: POST })

test.each([
  ['unknown bits are dropped', ['a'], [], VIEW | POST | KICK],
  ['a role that isn’t held is ignored', [], [deny('a')], VIEW | POST],
  ['the higher role wins', ['high'], [deny('high'), allow('everyone')], VIEW | BAN],
  ['of equal ranks the later id wins', ['a', 'b'], [deny('b'), allow('a')], VIEW | KICK],
  ['allow wins within one override', [], [{ ...deny('everyone'), allow: POST }], VIEW | POST],
  ['an administrator is never limited', ['admin'], [deny('admin')], ALL_PERMS],
])('in a channel %s', (_, assignedRoleIds, overrides, mask) => {
  // In both ordering cases the overrides are listed so that applying them as they come would leave
  // POST allowed. Sorted by rank, `everyone` allows it first and `high` then takes it away.
  expect(computeChannelPerms({ isOwner: false, roles, assignedRoleIds, overrides })).toBe(mask)
})

test('a channel’s mask replaces the community’s, but never for management', () => {
  // BAN is set only in the channel and has no effect there, while KICK counts although the channel
  // mask lacks it. POST is lost because the channel mask lacks it.
  const perms = { community: POST | KICK, channels: { c: BAN | PERM.MANAGE_MESSAGES } }
  expect(channelPermsFrom(perms, 'c')).toMatchObject({
    canPost: false,
    canManageMessages: true,
    canKick: true,
    canBan: false,
  })
})

test('one acts only strictly below oneself, and grants from the mask before features were switched off', () => {
  const ladder = { ownerId: 'owner', roles }
  // INVITE is only in `authority`, so `grantable` can include it only if that mask is preferred to
  // `community`.
  const scope = grantScopeOf(
    ladder,
    { userId: 'me', roleIds: ['a'] },
    { community: KICK, authority: KICK | PERM.INVITE },
  )
  const block = (userId: string, ...roleIds: string[]) =>
    memberAssignBlock({ userId, roleIds }, { ...ladder, selfId: 'me', scope })
  // My rank is 2 through `a`: `high` has 3, `b` ties, and `admin` has 1, so its holder may be
  // changed despite ADMINISTRATOR.
  expect([block('me'), block('owner'), block('x', 'high'), block('x', 'b'), block('x', 'admin')]).toEqual([
    'self',
    'outranks',
    'outranks',
    'same-rank',
    null,
  ])
  expect(assignableRoles(roles, scope).map(({ id }) => id)).toEqual(['admin'])
  expect(scope.grantable).toBe(KICK | PERM.INVITE)
})

test('an edit costs only the bits that no other held role gives back', () => {
  const lost = (...assignedRoleIds: string[]) =>
    bitsLostByRoleEdit({ isOwner: false, roles, assignedRoleIds, roleId: 'a', draft: 0 })
  // With `b` also held, KICK survives. Bit 30 isn't reported as lost, since it never counted.
  expect([lost('a'), lost('a', 'b'), lost('high')]).toEqual([KICK, 0, 0])
})

test.each([
  [KICK, {}, 'administrator', 'implied'],
  [ADMINISTRATOR, {}, null, null],
  [POST, { draft: 0 }, 'everyone', null],
  [KICK, { grantable: 0 }, 'administrator', 'not-grantable'],
  [KICK, { grantable: 0, editable: false }, 'administrator', 'read-only'],
])('the row of bit %i with %o', (bit, changes, via, lockReason) => {
  // Each case changes this base. The last two show the precedence: 'read-only' beats
  // 'not-grantable', which beats 'implied'.
  const edit = { draft: ADMINISTRATOR, everyone: POST, grantable: ALL_PERMS, editable: true, ...changes }
  expect(rolePermRowState(bit, edit)).toMatchObject({ via, lockReason, effective: true })
})

test.each([
  [{}, {}, true],
  [{}, { private: true }, false],
  [{ channelIds: ['c'] }, { private: true }, true],
  [{ scoped: true }, {}, false],
  [{ permissions: POST }, {}, false],
  [{ channelIds: ['c'] }, { kind: 'voice' as const }, false],
])('a bot with %o in a channel with %o acts: %s', (bot, channel, acts) => {
  // No bit is passed, so VIEW is what's asked for; a bot with only POST fails.
  expect(botActsInChannel({ permissions: VIEW, scoped: false, ...bot }, { id: 'c', kind: 'text', ...channel })).toBe(
    acts,
  )
})

test('only a company has the company section', () => {
  const sizes = (isCompany: boolean) => permSectionsFor(isCompany).map(({ perms }) => perms.length)
  // The general section counts 5 because ADMINISTRATOR is kept apart.
  expect([sizes(false), sizes(true)]).toEqual([
    [3, 3, 4, 5],
    [3, 3, 4, 5, 6],
  ])
})

test('sensitive audit entries need the log and their own right', () => {
  const { VIEW_AUDIT_LOG: LOG, APPROVE_LEAVE } = PERM
  expect([LOG, APPROVE_LEAVE, LOG | APPROVE_LEAVE].map((mask) => mayReadAuditAction(mask, 'leave.decide'))).toEqual([
    false,
    false,
    true,
  ])
  // Even the log together with APPROVE_LEAVE doesn't open this one.
  expect(mayReadAuditAction(LOG | APPROVE_LEAVE, 'sick.report')).toBe(false)
  expect(['member.kick', 'Member.kick', 'constructor'].map(parseAuditAction)).toEqual(['member.kick', null, null])
})
