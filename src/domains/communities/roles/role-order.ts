import type { RoleRecord } from '../../../../shared/frames/index.ts'

/** The ids of every role but @everyone, highest first. */
export type Order = readonly string[]

/**
 * The server's order when the first of several moves was asked for, and the orders asked for since. While the server
 * is anywhere on this chain, it is catching up; anywhere else, someone else has reordered.
 */
export interface PendingOrder {
  from: Order
  sent: readonly Order[]
}

export const byRank = (roles: readonly RoleRecord[]): RoleRecord[] => roles.toSorted((a, b) => b.rank - a.rank)

export const orderOf = (roles: readonly RoleRecord[]): Order => roles.filter((r) => !r.managed).map(({ id }) => id)

const sameOrder = (a: Order, b: Order | undefined) => a.length === b?.length && a.every((id, at) => id === b[at])

const isOnChain = ({ from, sent }: PendingOrder, order: Order) => [from, ...sent].some((step) => sameOrder(order, step))

export const hasLanded = (pending: PendingOrder, server: Order): boolean => sameOrder(server, pending.sent.at(-1))

export const withOrderSent = (pending: PendingOrder | null, server: Order, order: Order): PendingOrder =>
  pending && isOnChain(pending, server)
    ? { ...pending, sent: [...pending.sent, order] }
    : { from: server, sent: [order] }

/** `ranked` in the order last asked for, for as long as the server is catching up. */
export function displayedRoles(ranked: readonly RoleRecord[], pending: PendingOrder | null): readonly RoleRecord[] {
  if (!pending || !isOnChain(pending, orderOf(ranked))) return ranked
  const asked = (pending.sent.at(-1) ?? []).flatMap((id) => ranked.filter((role) => role.id === id))
  return ranked.map((role) => (role.managed ? role : (asked.shift() ?? role)))
}

export const swapped = (order: Order, a: string, b: string): Order =>
  order.map((id) => (id === a ? b : id === b ? a : id))

export function placedAbove(order: Order, id: string, targetId: string): Order | null {
  const others = order.filter((other) => other !== id)
  const at = others.indexOf(targetId)
  return at < 0 || !order.includes(id) ? null : others.toSpliced(at, 0, id)
}

const ORDINAL_ENDINGS: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }

export const ordinal = (position: number): string =>
  `${position}${ORDINAL_ENDINGS[new Intl.PluralRules('en', { type: 'ordinal' }).select(position)] ?? 'th'}`
