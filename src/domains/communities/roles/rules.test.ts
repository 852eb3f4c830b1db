/*
 * Checks the pure rules behind the role screens, without rendering anything: what a channel
 * permission inherits, what a new role starts with, where a dragged role lands, what the filter
 * finds and when a role counts as exposed. Most are tables of inputs and results. The wording of
 * the inherit text is part of what is checked.
 */
import { expect, test } from 'vitest'
import { permMetaFor } from '../../../../shared/communities/permission-labels.ts'
import { everyoneRole, roleOf } from '../../../../shared/communities/test-records.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { inheritReadout } from './overrides.ts'
import { matchesFilter } from './permission-rows.ts'
import { newRoleDraft } from './role-draft.ts'
import { exposureOf } from './role-guards.ts'
import { placedAbove } from './role-order.ts'

const { VIEW, POST, KICK, INVITE, ADMINISTRATOR, MANAGE_LEAVE } = PERM

test.each([
  [ADMINISTRATOR, 0, { allow: 0, deny: POST }, 'allowed, by Administrator, which overrides never limit'],
  [POST, POST, { allow: 0, deny: POST }, 'denied, by @everyone’s Deny on this channel'],
  [0, 0, { allow: POST, deny: 0 }, 'allowed, by @everyone’s Allow on this channel'],
  [0, 0, { allow: POST, deny: POST }, 'allowed'],
  [POST, POST, undefined, 'allowed, by Crew’s permissions'],
  [0, POST, undefined, 'allowed, from @everyone'],
  [0, 0, undefined, 'denied: neither Crew nor @everyone has it'],
])('a role with %i, under @everyone with %i and %o, inherits: %s', (own, base, everyoneOverride, text) => {
  // The expected `allowed` is read off the text, so the flag and the sentence can't disagree.
  const readout = inheritReadout(POST, { role: roleOf('Crew', 1, own), everyone: everyoneRole(base), everyoneOverride })
  expect(readout).toEqual({ allowed: text.startsWith('allowed'), text })
})

test('@everyone does not inherit its own override', () => {
  const everyone = everyoneRole(POST)
  const { text } = inheritReadout(POST, { role: everyone, everyone, everyoneOverride: { allow: 0, deny: POST } })
  expect(text).toBe('allowed, by @everyone’s permissions')
})

test('a new role copies from @everyone only what is harmless and can be granted', () => {
  // KICK can be granted but is one of the permissions that draw a warning, INVITE can't be granted
  // here, and VIEW is in every new role.
  expect(newRoleDraft(POST | KICK | INVITE, POST | KICK).permissions).toBe(VIEW | POST)
})

// The dragged role is taken out before the target is looked up. For a on c that leaves b, c, and a
// goes in at index 1. Dropped on itself, it finds no target and gives null.
test.each([
  ['a', 'c', ['b', 'a', 'c']],
  ['c', 'a', ['c', 'a', 'b']],
  ['a', 'a', null],
  ['deleted', 'a', null],
])('%s dropped on %s gives %o', (dragged, target, order) => {
  expect(placedAbove(['a', 'b', 'c'], dragged, target)).toEqual(order)
})

// "boot" and "vacation" appear only among the synonyms, while the middle row tries case and stray
// spaces.
test.each([
  ['boot', ['Kick members']],
  [' Manage  ROLE ', ['Manage roles']],
  ['vacation', ['Approve leave', 'Manage leave']],
])('the filter "%s" finds %o', (filter, labels) => {
  const found = permMetaFor(true).filter((row) => matchesFilter(row, filter))
  expect(found.map(({ label }) => label)).toEqual(labels)
})

test('a role with powers is exposed only at the bottom, under a movable role with powers', () => {
  const [high, low] = [roleOf('high', 2, KICK), roleOf('low', 1)]
  // The starting point is exposed: a role that can kick, at the bottom, under a movable one that
  // can kick too. Each case below changes only what it is about.
  const placed = { role: low, mask: KICK, ladder: [high, low], isMovable: () => true, isCompany: false }
  const cases = [
    {},
    { role: undefined },
    { mask: MANAGE_LEAVE, isCompany: true },
    { mask: MANAGE_LEAVE },
    { role: high },
    { isMovable: () => false },
  ]
  // An explicit `role: undefined` replaces the role in the spread, which makes that case a new
  // role. MANAGE_LEAVE counts as a power only with `isCompany`, hence the two cases that differ in
  // nothing else.
  const exposures = cases.map((change) => exposureOf({ ...placed, ...change }))
  expect(exposures).toEqual(['existing', 'new', 'existing', null, null, null])
})
