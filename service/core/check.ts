// Whatever a client sends must pass one of these checks before it is read.
import { isRecord } from '../../shared/json.ts'

export type Check<Value> = (value: unknown) => value is Value
export type Shape<Fields> = { [Name in keyof Fields]: Check<Fields[Name]> }

export const text = (value: unknown): value is string => typeof value === 'string'
export const flag = (value: unknown): value is boolean => typeof value === 'boolean'
export const time = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

export const textUpTo =
  (max: number): Check<string> =>
  (value): value is string =>
    text(value) && value.length <= max

export const id = textUpTo(128)

export const oneOf =
  <const Value>(...allowed: Value[]): Check<Value> =>
  (value): value is Value =>
    allowed.some((candidate) => candidate === value)

export const optional =
  <Value>(check: Check<Value>): Check<Value | undefined> =>
  (value): value is Value | undefined =>
    value === undefined || check(value)

export const orNull =
  <Value>(check: Check<Value>): Check<Value | null> =>
  (value): value is Value | null =>
    value === null || check(value)

export const listOf =
  <Item>(check: Check<Item>): Check<Item[]> =>
  (value): value is Item[] =>
    Array.isArray(value) && value.every(check)

/** Fields that the shape doesn't name are not checked, so copy what you store field by field. */
export function shaped<Fields>(shape: Shape<Fields>): Check<Fields> {
  const checks = Object.entries<Check<unknown>>(shape)
  return (value): value is Fields => isRecord(value) && checks.every(([name, check]) => check(value[name]))
}
