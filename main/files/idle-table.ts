import { randomUUID } from 'node:crypto'
import type { Clock } from '../../shared/clock.ts'

/** What the page has open, by id. It may never close it, so the owner asks what has been idle for too long. */
export class IdleTable<Entry> {
  /** Least recently used first. */
  readonly #rows = new Map<unknown, { entry: Entry; lastTouch: number }>()
  readonly #clock: Clock

  constructor(clock: Clock) {
    this.#clock = clock
  }

  /** Returns the entry's fresh id. */
  add(entry: Entry): string {
    const id = randomUUID()
    this.#rows.set(id, { entry, lastTouch: this.#clock.now() })
    return id
  }

  get(id: unknown): Entry | undefined {
    return this.#rows.get(id)?.entry
  }

  take(id: unknown): Entry | undefined {
    const entry = this.get(id)
    this.#rows.delete(id)
    return entry
  }

  touch(id: unknown): Entry | undefined {
    const entry = this.take(id)
    if (entry) this.#rows.set(id, { entry, lastTouch: this.#clock.now() })
    return entry
  }

  entries(): Entry[] {
    return [...this.#rows.values()].map(({ entry }) => entry)
  }

  takeAll(matches: (entry: Entry) => boolean = () => true): Entry[] {
    const taken = [...this.#rows].filter(([, { entry }]) => matches(entry))
    for (const [id] of taken) this.#rows.delete(id)
    return taken.map(([, { entry }]) => entry)
  }

  /** Before an `add`: takes out what is idle, then the least recently used until one more fits under `max`. */
  makeRoom(max: number, idleMs: number, mayGo: (entry: Entry) => boolean = () => true): Entry[] {
    const taken: Entry[] = []
    for (const [id, { entry, lastTouch }] of this.#rows) {
      const due = this.#rows.size >= max || this.#clock.now() - lastTouch > idleMs
      if (due && mayGo(entry) && this.#rows.delete(id)) taken.push(entry)
    }
    return taken
  }
}
