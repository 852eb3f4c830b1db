// All stored rows, in memory, and the transactions that write their changes before anyone hears of them.
import { DAY_MS } from '../../shared/days.ts'
import { freeze } from './frozen.ts'
import { appendToJournal, type Change, readJournal, rewriteJournal } from './journal.ts'

export interface Store {
  /** Reads the journal and rewrites it, which removes a torn last line. Call it before the first transaction. */
  load(): void
  /**
   * Rewrites the journal from the live rows. Until then, deleted and edited words are still on the disk, so the first
   * change a day later does it too.
   */
  compact(): void
  /**
   * Runs synchronous work, writes its changes as one line, and then runs what `afterCommit` held back. Inside another
   * transaction it is part of that one. Nothing is undone when the work throws: check first, then change.
   */
  transact<Result>(work: () => Result): Result
  /** Holds an action back until the running transaction is on the disk. Actions keep their order. */
  afterCommit(run: () => void): void
  /** For `storedTable`, as is `change`. */
  rowsOf<Row>(table: string): ReadonlyMap<string, Row>
  change(change: Change): void
}

interface StoreOptions {
  /** Without a file the state lives in memory only. */
  file?: string
  now(): number
  /** Must end the service, whose memory now holds changes that the disk doesn't. */
  onCommitFailed(error: unknown): never
}

export function createStore({ file, now, onCommitFailed }: StoreOptions): Store {
  const tables = new Map<string, Map<string, unknown>>()
  const heldBack = new Set<{ run(): void }>()
  /** The running transaction's changes as JSON; undefined between transactions. */
  let uncommitted: string[] | undefined
  let compactedAt = 0

  function rowsOf<Row>(table: string): Map<string, Row> {
    const rows = tables.get(table) ?? new Map()
    tables.set(table, rows)
    return rows
  }

  function apply([table, key, row]: Change) {
    freeze(row)
    if (row === undefined) rowsOf(table).delete(key)
    else rowsOf(table).set(key, row)
  }

  function compact() {
    if (!file) return
    rewriteJournal(
      file,
      [...tables].flatMap(([table, rows]) => [...rows].map(([key, row]): Change => [table, key, row])),
    )
    compactedAt = now()
  }

  function save(changes: string[]) {
    if (!file || changes.length === 0) return
    if (now() - compactedAt < DAY_MS) appendToJournal(file, changes)
    else compact()
  }

  function commit(changes: string[]) {
    try {
      save(changes)
    } catch (error) {
      heldBack.clear()
      onCommitFailed(error)
    }
    // Each is removed before it runs, because it may start the next transaction.
    for (const action of heldBack) {
      heldBack.delete(action)
      action.run()
    }
  }

  function transact<Result>(work: () => Result): Result {
    if (uncommitted) return work()
    const changes: string[] = []
    uncommitted = changes
    try {
      return work()
    } finally {
      uncommitted = undefined
      commit(changes)
    }
  }

  return {
    load() {
      if (file) for (const change of readJournal(file)) apply(change)
      compact()
    },
    compact,
    transact,
    afterCommit: (run) => void transact(() => heldBack.add({ run })),
    rowsOf,
    change(change) {
      if (!uncommitted) throw new Error(`the table "${change[0]}" was changed outside a transaction`)
      // Encoded here, so that a row that JSON can't hold fails its handler and not the commit.
      const json = JSON.stringify(change)
      apply(change)
      uncommitted.push(json)
    },
  }
}
