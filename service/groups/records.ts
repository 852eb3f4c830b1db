/*
 * Holds the groups, each with its own member list, so membership is always answered from
 * memberIds. Finding a person's groups walks through all of them, while asking for one by id is a
 * direct lookup.
 */
import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable } from '../store/table.ts'

export type Group = Frozen<{
  id: string
  name: string
  ownerId: string
  /** The longest-standing member comes first. */
  memberIds: string[]
  roomId: string
  aiPosts: boolean
}>

export const groups = storedTable<Group>('groups')

export const groupsOf = (ctx: Context, userId: string): Group[] =>
  [...groups(ctx).values()].filter(({ memberIds }) => memberIds.includes(userId))

/** Undefined unless this person is a member. */
export function groupWith(ctx: Context, userId: string, groupId: string): Group | undefined {
  const group = groups(ctx).get(groupId)
  return group?.memberIds.includes(userId) ? group : undefined
}
