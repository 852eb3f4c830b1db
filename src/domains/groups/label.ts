import type { GroupRecord } from './sync.ts'

const MAX_NAMES_SPELLED_OUT = 4

export function formatNames(names: readonly string[]): string {
  if (names.length <= 1) return names[0] ?? 'Just you'
  if (names.length > MAX_NAMES_SPELLED_OUT) return `${names.slice(0, 3).join(', ')} & ${names.length - 3} more`
  return `${names.slice(0, -1).join(', ')} & ${names.at(-1)}`
}

/** A group without a name goes by its other members. */
export function groupLabel(group: GroupRecord, selfId: string): string {
  const others = group.members.filter((member) => member.userId !== selfId)
  return group.name?.trim() || formatNames(others.map((member) => member.displayName))
}
