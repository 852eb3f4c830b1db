/** A null value deletes the key. */
export type StoreChange = readonly [key: string, value: string | null]

/** Where the vault keeps its records. An operation that fails has changed nothing. */
export interface VaultStore {
  get(key: string): Promise<string | null>
  /** In the order in which they were first stored. */
  keys(): Promise<string[]>
  /** Sets and deletes in one write: all of the changes are on disk when it resolves, or none is. */
  write(changes: readonly StoreChange[]): Promise<void>
  /** Moves a file that will never decrypt out of the way, so that the store starts empty. Leaves any other alone. */
  setAsideUnreadable(): Promise<void>
}
