// The tables of company time. Every row names its company, and goes when the company is dissolved.
import { keyIn } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import { groupIndex } from '../store/indexes.ts'
import type { PerService, Table } from '../store/table.ts'

export interface OfCompany {
  communityId: string
}

/** One person in one company. Their rows stay when they leave, and count again when they return. */
export interface Who extends OfCompany {
  userId: string
}

/** The key of a person, or of one of their rows, such as that of a day. */
export const keyOf = ({ communityId, userId }: Who, ...rest: string[]): string =>
  [keyIn(communityId, userId), ...rest].join(':')

export const whoOf = ({ communityId, userId }: Who): Who => ({ communityId, userId })

const erasers: ((ctx: Context, communityId: string) => void)[] = []

export function deleteCompanyTime(ctx: Context, communityId: string): void {
  for (const erase of erasers) erase(ctx, communityId)
}

/** Its lists are in the order of adding. */
export function companyRows<Row extends OfCompany>(table: PerService<Table<Row>>) {
  const byCompany = groupIndex(table, (row) => row.communityId)
  erasers.push((ctx, communityId) => {
    for (const [key, row] of table(ctx)) if (row.communityId === communityId) table(ctx).delete(key)
  })
  return {
    set: (ctx: Context, key: string, row: Row) => table(ctx).set(key, row),
    delete: (ctx: Context, key: string) => table(ctx).delete(key),
    inCompany: (ctx: Context, { communityId }: OfCompany) => byCompany(ctx, communityId),
    /** Undefined for a row of another company, so the key may come from a client. */
    find(ctx: Context, { communityId }: OfCompany, key: string): Row | undefined {
      const row = table(ctx).get(key)
      return row?.communityId === communityId ? row : undefined
    },
  }
}

export function personRows<Row extends Who>(table: PerService<Table<Row>>) {
  const byPerson = groupIndex(table, (row) => keyOf(row))
  return { ...companyRows(table), of: (ctx: Context, who: Who) => byPerson(ctx, keyOf(who)) }
}
