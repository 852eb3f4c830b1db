import { isolate } from '../../../shared/bidi.ts'
import type { GroupRecord } from '../../../shared/frames/index.ts'

const MAX_NAMES_SPELLED_OUT = 4

function formatNames(names: readonly string[]): string {
  if (names.length <= 1) return names[0] ?? 'Just you'
  const shown = names.map(isolate)
  if (names.length > MAX_NAMES_SPELLED_OUT) return `${shown.slice(0, 3).join(', ')} & ${names.length - 3} more`
  return `${shown.slice(0, -1).join(', ')} & ${shown.at(-1)}`
}

/** A group without a name is labelled with its other members' names. */
export function groupLabel(group: GroupRecord, selfId: string): string {
  const others = group.members.filter((member) => member.userId !== selfId)
  return group.name.trim() || formatNames(others.map((member) => member.displayName))
}
