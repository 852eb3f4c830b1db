// Stored text may come from another version or be edited by hand: each field is checked and has its own default.
import { isRecord } from '../../../shared/json.ts'

export type Reader<Value> = (stored: unknown) => Value

export const flag =
  (fallback: boolean): Reader<boolean> =>
  (stored) =>
    typeof stored === 'boolean' ? stored : fallback

export const text: Reader<string | undefined> = (stored) => (typeof stored === 'string' ? stored : undefined)

export const finite: Reader<number | undefined> = (stored) =>
  typeof stored === 'number' && Number.isFinite(stored) ? stored : undefined

export const between =
  (min: number, max: number, fallback: number): Reader<number> =>
  (stored) =>
    Math.min(max, Math.max(min, finite(stored) ?? fallback))

export const oneOf =
  <const Word extends string>(words: readonly Word[], fallback: NoInfer<Word>): Reader<Word> =>
  (stored) =>
    words.find((word) => word === stored) ?? fallback

/** Leaves out the items for which `read` returns `undefined`. */
export const listOf =
  <Item>(read: Reader<Item | undefined>): Reader<Item[]> =>
  (stored) =>
    Array.isArray(stored) ? stored.map(read).filter((item) => item !== undefined) : []

/** Leaves out the entries for which `read` returns `undefined`. Keys may be any text, so none is inherited. */
export const mapOf =
  <Value>(read: Reader<Value | undefined>): Reader<Record<string, Value>> =>
  (stored) => {
    const map: Record<string, Value> = Object.create(null)
    for (const [key, raw] of Object.entries(isRecord(stored) ? stored : {})) {
      const value = read(raw)
      if (value !== undefined) map[key] = value
    }
    return map
  }

export const recordOf =
  <Shape extends object>(fields: { [Name in keyof Required<Shape>]: Reader<Shape[Name]> }): Reader<Shape> =>
  (stored) => {
    const source = isRecord(stored) ? stored : {}
    const readers = Object.entries<Reader<unknown>>(fields)
    return Object.fromEntries(readers.map(([name, read]) => [name, read(source[name])])) as Shape
  }
