// Readers check a value from outside and return its sound part: one bad field or list item doesn't lose the rest.
import { isRecord } from '../json.ts'

export const UNSOUND = Symbol('unsound')

export type Reader<Value> = (value: unknown) => Value | typeof UNSOUND
export type Readers<Fields> = { [Name in keyof Required<Fields>]: Reader<Fields[Name]> }

/** A domain's frames: for each type, the readers of its fields. */
export type FrameTable = Record<string, Record<string, Reader<unknown>>>

/** What a reader returns for a sound value. */
export type Read<R> = R extends (value: unknown) => infer Value ? Exclude<Value, typeof UNSOUND> : never

type Flat<Fields> = { [Name in keyof Fields]: Fields[Name] }
type OptionalNames<Row> = { [Name in keyof Row]: undefined extends Read<Row[Name]> ? Name : never }[keyof Row]

/** The record that a row of readers returns. A field whose reader may return `undefined` is optional. */
export type FieldsOf<Row> = Flat<
  { [Name in Exclude<keyof Row, OptionalNames<Row>>]: Read<Row[Name]> } & {
    [Name in OptionalNames<Row>]?: Read<Row[Name]>
  }
>

/** The union of the frames of a table, or of several tables. */
export type FramesOf<Table> = Table extends unknown
  ? { [Type in keyof Table]: Flat<{ type: Type } & FieldsOf<Table[Type]>> }[keyof Table]
  : never

const LAST_TIME_MS = Date.UTC(10_000, 0) // dates much later than this can't be formatted

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : UNSOUND)
export const flag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : UNSOUND)

/** A text that is safe as the key of a record: not empty, and no inherited name such as "constructor" or "__proto__". */
export const id: Reader<string> = (value) =>
  typeof value === 'string' && value !== '' && !(value in Object.prototype) ? value : UNSOUND

export const between =
  (min: number, max: number): Reader<number> =>
  (value) =>
    typeof value === 'number' && value >= min && value <= max ? value : UNSOUND

export const amount = between(0, Number.MAX_SAFE_INTEGER)
export const time = between(0, LAST_TIME_MS)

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

/** For a field in which null has a meaning of its own, such as "cleared". */
export const nullable =
  <Value>(read: Reader<Value>): Reader<Value | null> =>
  (value) =>
    value === null ? null : read(value)

/** Why something was refused. A refusal counts also when it gives no reason. */
export const reason = orElse(id, 'unknown')

/** Leaves out the unsound items. */
export const listOf =
  <Item>(read: Reader<Item>): Reader<Item[]> =>
  (value) =>
    Array.isArray(value) ? value.map(read).filter((item): item is Item => item !== UNSOUND) : UNSOUND

/** A list whose items become rows: of the items with the same `key` field, only the first is kept. */
export const uniqueListOf =
  <Item>(read: Reader<Item>, key: keyof Item): Reader<Item[]> =>
  (value) => {
    const items = listOf(read)(value)
    if (items === UNSOUND) return UNSOUND
    const seen = new Set<unknown>()
    return items.filter((item) => !seen.has(item[key]) && seen.add(item[key]))
  }

/** A record by id. Leaves out the entries whose key or value is unsound. */
export const byId =
  <Value>(read: Reader<Value>): Reader<Record<string, Value>> =>
  (value) => {
    if (!isRecord(value)) return UNSOUND
    const record: Record<string, Value> = {}
    for (const [key, item] of Object.entries(value)) {
      const sound = read(item)
      if (id(key) !== UNSOUND && sound !== UNSOUND) record[key] = sound
    }
    return record
  }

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

/** The readers of a table's whole frames, by type. */
export const frameReaders = (table: FrameTable): [type: string, read: Reader<object>][] =>
  Object.entries(table).map(([type, fields]) => [type, recordOf<object>({ type: text, ...fields })])
