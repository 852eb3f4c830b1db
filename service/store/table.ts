// A domain declares its tables in its own files: `const groups = storedTable<Group>('groups')`, then `groups(ctx)`.
import type { Frozen } from './frozen.ts'
import type { Store } from './store.ts'

/** Rows are in the order in which their keys were added, also after a restart. */
export interface Table<Row> extends Iterable<[string, Row]> {
  readonly size: number
  get(key: string): Row | undefined
  has(key: string): boolean
  keys(): Iterable<string>
  values(): Iterable<Row>
  set(key: string, row: Row): void
  delete(key: string): void
  /** For indexes. `before` is undefined for a new row, `after` for a deleted one. */
  onChange(listener: (before: Row | undefined, after: Row | undefined) => void): void
}

/** Something of which each running service has its own; a test process runs many services. */
export type PerService<Value> = (ctx: { store: Store }) => Value

export function perService<Value>(create: (store: Store) => Value): PerService<Value> {
  const values = new WeakMap<Store, Value>()
  return ({ store }) => {
    const value = values.get(store) ?? create(store)
    values.set(store, value)
    return value
  }
}

function openTable<Row>(store: Store, name: string): Table<Row> {
  const rows = store.rowsOf<Row>(name)
  const listeners: Parameters<Table<Row>['onChange']>[0][] = []

  function change(key: string, after?: Row) {
    const before = rows.get(key)
    if (before === after) return
    store.change(after === undefined ? [name, key] : [name, key, after])
    for (const listener of listeners) listener(before, after)
  }

  return {
    get size() {
      return rows.size
    },
    get: (key) => rows.get(key),
    has: (key) => rows.has(key),
    keys: () => rows.keys(),
    values: () => rows.values(),
    [Symbol.iterator]: () => rows.entries(),
    set: change,
    delete: (key) => change(key),
    onChange: (listener) => void listeners.push(listener),
  }
}

const declaredNames = new Set<string>()

/** Declares rows that outlive a restart. They are plain JSON and read-only; each change writes its whole row. */
export function storedTable<Row>(name: string): PerService<Table<Frozen<Row>>> {
  if (declaredNames.has(name)) throw new Error(`the table "${name}" is declared twice`)
  declaredNames.add(name)
  return perService((store) => openTable(store, name))
}

/** Declares rows that never reach the disk. They may be changed in place. */
export const transientTable = <Row>(): PerService<Map<string, Row>> => perService(() => new Map())

/** Sets some fields of the row as it is now, and returns the new row. A copy that was read earlier may be outdated. */
export function updateRow<Row extends object>(table: Table<Row>, key: string, fields: NoInfer<Partial<Row>>): Row {
  const current = table.get(key)
  if (!current) throw new Error(`no row ${key}`)
  const row = { ...current, ...fields }
  table.set(key, row)
  return row
}

/** Deletes rows from the front for as long as `shouldGo` holds. For tables whose rows expire in the order of adding. */
export function dropOldest<Row>(table: Table<Row> | Map<string, Row>, shouldGo: (row: Row) => boolean): void {
  for (const [key, row] of table) {
    if (!shouldGo(row)) return
    table.delete(key)
  }
}
