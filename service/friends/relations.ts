/*
 * Stores how one person stands to another as one row per ordered pair, keyed by both ids, so the
 * two directions can differ. Single questions go straight to the key, while lists of one relation
 * go through an index by the first person. No row means no relation.
 */
import type { Context } from '../core/context.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'

/** What another person is to this one. Each direction has its own row. */
export type Relation = 'friend' | 'outgoing' | 'incoming' | 'blocked'

const relations = storedTable<{ userId: string; otherId: string; relation: Relation }>('relations')
const relationsOf = groupIndex(relations, (row) => row.userId)

export const relationOf = (ctx: Context, userId: string, otherId: string): Relation | undefined =>
  relations(ctx).get(`${userId}:${otherId}`)?.relation

export const areFriends = (ctx: Context, userId: string, otherId: string): boolean =>
  relationOf(ctx, userId, otherId) === 'friend'

export const hasBlocked = (ctx: Context, userId: string, otherId: string): boolean =>
  relationOf(ctx, userId, otherId) === 'blocked'

export const related = (ctx: Context, userId: string, relation: Relation): string[] =>
  relationsOf(ctx, userId).flatMap((row) => (row.relation === relation ? row.otherId : []))

/**
 * Writes one direction only, so a friendship takes two calls with the ids swapped. A new relation
 * replaces the old one, and undefined removes the row.
 */
export function setRelation(ctx: Context, userId: string, otherId: string, relation: Relation | undefined): void {
  if (relation) relations(ctx).set(`${userId}:${otherId}`, { userId, otherId, relation })
  else relations(ctx).delete(`${userId}:${otherId}`)
}
