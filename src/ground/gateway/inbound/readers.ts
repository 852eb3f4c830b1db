// Readers take what is sound of a value from the server. One bad field or list item costs no more than it has to.
import { isRecord } from '../../../../shared/json.ts'

export const UNSOUND = Symbol('unsound')

export type Reader<Value> = (value: unknown) => Value | typeof UNSOUND
export type Readers<Fields> = { [Name in keyof Required<Fields>]: Reader<Fields[Name]> }

const LAST_TIME_MS = Date.UTC(10_000, 0) // dates much later than this can't be formatted

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : UNSOUND)
export const flag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : UNSOUND)

/** A text that may become the key of a record, where "constructor" or "__proto__" would find what nobody put there. */
export const id: Reader<string> = (value) =>
  typeof value === 'string' && value !== '' && !(value in Object.prototype) ? value : UNSOUND

const upTo =
  (max: number): Reader<number> =>
  (value) =>
    typeof value === 'number' && value >= 0 && value <= max ? value : UNSOUND

export const amount = upTo(Number.MAX_SAFE_INTEGER)
export const time = upTo(LAST_TIME_MS)

export const oneOf =
  <const Word extends string>(...words: Word[]): Reader<Word> =>
  (value) =>
    words.find((word) => word === value) ?? UNSOUND

export const orElse =
  <Value, const Fallback>(read: Reader<Value>, fallback: Fallback): Reader<Value | Fallback> =>
  (value) => {
    const sound = read(value)
    return sound === UNSOUND ? fallback : sound
  }

/** What is null or unsound counts as absent. */
export const optional = <Value>(read: Reader<Value>) => orElse(read, undefined)

/** Leaves out the unsound items. */
export const listOf =
  <Item>(read: Reader<Item>): Reader<Item[]> =>
  (value) =>
    Array.isArray(value) ? value.map(read).filter((item): item is Item => item !== UNSOUND) : UNSOUND

/** Unsound when one of its fields is. Fields without a reader are left out, so the server can't set the page's own. */
export function recordOf<Fields>(readers: Readers<Fields>): Reader<Fields> {
  const fields = Object.entries<Reader<unknown>>(readers)
  return (value) => {
    if (!isRecord(value)) return UNSOUND
    const record: Record<string, unknown> = {}
    for (const [name, read] of fields) {
      const sound = read(value[name])
      if (sound === UNSOUND) return UNSOUND
      if (sound !== undefined) record[name] = sound
    }
    return record as Fields
  }
}
