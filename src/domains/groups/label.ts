import { isolate } from '../../../shared/bidi.ts'
import type { GroupMember, GroupRecord } from '../../../shared/frames/index.ts'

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

/** For the chat of a group's call. Empty when every member is in it, or when somebody's account isn't known. */
export function readingAlongLabel(members: readonly GroupMember[], inCall: readonly (string | undefined)[]): string {
  const outside = members.filter(({ userId }) => !inCall.includes(userId))
  if (outside.length === 0 || inCall.includes(undefined)) return ''
  const [first] = outside
  if (first && outside.length === 1) return `${isolate(first.displayName)} isn’t in the call, but can read this.`
  return `${formatNames(outside.map(({ displayName }) => displayName))} aren’t in the call, but can read this.`
}
