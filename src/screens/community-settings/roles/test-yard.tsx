// A community in which "me" is a plain member whose highest role is Bosun.
import { communityOf, everyoneRole, memberOf, roleOf } from '../../../../shared/communities/test-records.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { CommunityRolesSection } from './CommunityRolesSection.tsx'

const named = (name: string, color: string, rank: number, permissions: number): RoleRecord => ({
  ...roleOf(name.toLowerCase(), rank, permissions),
  name,
  color,
})

const CAPTAIN = named('Captain', 'gold', 4, PERM.ADMINISTRATOR)
const BOSUN = named('Bosun', 'ocean', 3, PERM.KICK | PERM.INVITE | PERM.MANAGE_MESSAGES)
export const CREW = named('Crew', 'forest', 2, PERM.MANAGE_ROLES | PERM.INVITE)
export const GUESTS = named('Guests', 'default', 1, 0)

export const YARD = communityOf('yard', {
  roles: [everyoneRole(), GUESTS, CREW, BOSUN, CAPTAIN],
  channels: [{ id: 'general' }, { id: 'bridge', private: true }, { id: 'Galley', kind: 'voice' }],
  myPerms: { community: everyoneRole().permissions | BOSUN.permissions | CREW.permissions, channels: {} },
})

export const MEMBERS = [
  memberOf('Owner', { roleIds: ['captain'] }),
  memberOf('Me', { roleIds: ['bosun', 'crew'] }),
  memberOf('Ilvo', { roleIds: ['bosun'] }),
  memberOf('Saskia', { roleIds: ['crew'] }),
  memberOf('Bea'),
  memberOf('Noor'),
]

export function YardRoles() {
  const community = useCommunitiesApi((api) => api.communities.yard)
  return community && <CommunityRolesSection community={community} selfId="me" suspended={false} />
}
