import { expect, test } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { PERM } from '../../../shared/permissions.ts'
import type { CommunityRecord } from '../../domains/communities/index.ts'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { buildForwardDestinations } from './destinations.ts'
import { friend } from './test-forwards.ts'

const BOTH = PERM.VIEW | PERM.POST

const community = (id: string, mask: number, override: number): CommunityRecord =>
  communityOf(id, {
    name: id.toUpperCase(),
    myPerms: { community: mask, channels: { [`${id}-own`]: override } },
    channels: [
      { id: `${id}-plain`, name: 'plain', kind: 'text' },
      { id: `${id}-own`, name: 'own', kind: 'text' },
      { id: `${id}-voice`, name: 'voice', kind: 'voice' },
    ],
  })

test('friends, then groups, then the text channels that the person may see and post in', () => {
  const places = buildForwardDestinations({
    selfId: 'me',
    friends: [friend('Kit')],
    groups: [groupOf('g', ['Me', 'Kit', 'Noor'])],
    communities: [community('open', BOTH, 0), community('quiet', PERM.VIEW, BOTH)],
  })
  expect(places.map(({ ref, name, subtitle }) => [ref, name, subtitle])).toEqual([
    ['dm:kit', 'Kit', undefined],
    ['group:g', 'Kit & Noor', '3 members'],
    ['chan:open-plain', 'plain', 'OPEN'],
    ['chan:quiet-own', 'own', 'QUIET'],
  ])
})
