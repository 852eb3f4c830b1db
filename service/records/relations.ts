/*
 * Keeps how people stand to each other in one stored table, keyed by the two ids in order, with no
 * row where there is no relation. A write touches one direction, so a friendship that holds both
 * ways takes two calls of setRelation.
 */
import type { Context } from '../core/context.ts'
import { storedTable } from '../core/store.ts'

/** How one person stands to another. Each direction has its own row. */
export type Relation = 'friend' | 'outgoing' | 'incoming' | 'blocked'

const relations = storedTable<{ userId: string; otherId: string; relation: Relation }>('relations')

export const relationOf = (ctx: Context, userId: string, otherId: string): Relation | undefined =>
  relations(ctx).get(`${userId}:${otherId}`)?.relation

export const areFriends = (ctx: Context, userId: string, otherId: string): boolean =>
  relationOf(ctx, userId, otherId) === 'friend'

/**
 * Goes through the whole table, since the key finds a row just when both ids are known.
 */
export const related = (ctx: Context, userId: string, relation: Relation): string[] =>
  [...relations(ctx).values()].flatMap((row) => (row.userId === userId && row.relation === relation ? row.otherId : []))

export function setRelation(ctx: Context, userId: string, otherId: string, relation: Relation | undefined): void {
  if (relation) relations(ctx).set(`${userId}:${otherId}`, { userId, otherId, relation })
  else relations(ctx).delete(`${userId}:${otherId}`)
}
