import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { createChain } from './chain.ts'
import { type SealedFile, type SealedRead, sealedFile, type WriteWarnings } from './sealed-file.ts'
import type { SecretStore } from './secret-store.ts'

export interface QueueRules<Queue> {
  /** What may be stored of a value, or null when nothing of it may. */
  storable(value: unknown): Queue | null
  /** Joins a queue that the page never got to see with the page's own. Without it, the page's own replaces it. */
  merge?(unseen: Queue, own: Queue): Queue
  /** Whether a save that fails takes the older, now stale file with it. */
  deletesStale: boolean
  maxFileChars?: number
  warnings: WriteWarnings
}

interface Owned<Queue> {
  owner: string
  queue: Queue
}

type Owner = Promise<string | null>

/**
 * One of the page's queues on disk, sealed together with its owner. A save belongs to whoever was signed in when the
 * page last loaded the queue, so one that arrives late can never be stored as the next person's.
 */
export class OwnedQueue<Queue> {
  readonly #chain = createChain()
  readonly #file: SealedFile<Owned<Queue>>
  readonly #rules: QueueRules<Queue>
  readonly #currentOwner: () => Owner
  #owner: Owner
  /** The save that waits for its turn. A newer one takes its place, so a slow disk gathers no backlog. */
  #waiting: { value: unknown } | null = null
  /** After a load that failed, the file holds what the page doesn't know of, and its saves must not wipe that. */
  #unseen: SealedRead<Queue> = { at: 'absent' }

  constructor(path: string, store: SecretStore, rules: QueueRules<Queue>, currentOwner: () => Owner) {
    const parse = (text: string) => {
      const record = parseJson(text)
      if (!isRecord(record) || typeof record.owner !== 'string') return null
      const queue = rules.storable(record.queue)
      return queue === null ? null : { owner: record.owner, queue }
    }
    const { maxFileChars } = rules
    this.#file = sealedFile(path, store, { marker: { enc: true }, parse, unencrypted: 'refuse', maxFileChars })
    this.#rules = rules
    this.#currentOwner = currentOwner
    this.#owner = currentOwner()
  }

  /** Sees every save made before it, and none made after. */
  load(): Promise<Queue | null> {
    const owning = this.#handOver(this.#currentOwner())
    return this.#chain.run(async () => {
      const owner = await owning
      const read: SealedRead<Queue> = owner === null ? { at: 'absent' } : await this.#read(owner)
      this.#unseen = read.at === 'unreadable' ? read : { at: 'absent' }
      return read.at === 'value' ? read.value : null
    })
  }

  save(value: unknown): void {
    if (this.#waiting) {
      this.#waiting.value = value
      return
    }
    const save = { value }
    const owning = this.#owner
    this.#waiting = save
    this.#chain
      .run(async () => {
        const owner = await owning
        if (this.#waiting === save) this.#waiting = null
        if (owner !== null) await this.#store(owner, this.#rules.storable(save.value))
      })
      .catch((error) => console.warn(`${this.#rules.warnings.failed} ${errorText(error)}`))
  }

  /** Deletes the file, and ignores saves until somebody who is signed in loads again. */
  clear(): Promise<void> {
    this.#handOver(Promise.resolve(null))
    return this.#chain.run(() => this.#file.remove())
  }

  isBusy(): boolean {
    return this.#chain.isBusy()
  }

  settled(): Promise<void> {
    return this.#chain.settled()
  }

  #handOver(owner: Owner): Owner {
    this.#waiting = null
    this.#owner = owner
    return owner
  }

  async #read(owner: string): Promise<SealedRead<Queue>> {
    const read = await this.#file.read()
    if (read.at !== 'value') return read
    if (read.value.owner === owner) return { at: 'value', value: read.value.queue }
    await this.#file.remove()
    return { at: 'absent' }
  }

  async #store(owner: string, own: Queue | null): Promise<void> {
    const { merge, deletesStale, warnings } = this.#rules
    const write = (queue: Queue) => this.#file.write(JSON.stringify({ owner, queue }), warnings)
    if (this.#unseen.at === 'unreadable') this.#unseen = await this.#read(owner)

    if (this.#unseen.at === 'value' && merge) {
      await write(own === null ? this.#unseen.value : merge(this.#unseen.value, own))
    } else if (own !== null && (await write(own))) {
      this.#unseen = { at: 'absent' }
    } else if (this.#unseen.at === 'absent' && (own === null || deletesStale)) {
      await this.#file.remove()
    }
  }
}
