import type { GroupMember, GroupRecord } from '../../../shared/frames/index.ts'

const memberNamed = (displayName: string): GroupMember => ({
  userId: displayName.toLowerCase(),
  displayName,
  role: 'member',
  status: 'online',
})

/** A member's id is their name in lower case; the first one is the owner. */
export function groupOf(id: string, names: readonly string[], fields: Partial<GroupRecord> = {}): GroupRecord {
  const members = names.map(memberNamed).map((member, at): GroupMember => (at ? member : { ...member, role: 'owner' }))
  return { id, name: '', ownerId: members[0]?.userId ?? '', members, ...fields }
}
