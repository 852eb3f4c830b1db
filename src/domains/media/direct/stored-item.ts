// A Direct-only item in the media store, as the two ends of a file channel. The bridge is asked once for each block.
import type { MediaOrigin } from '../../../../bridge/records.ts'
import { storeExtFor } from '../../../../shared/media/store-names.ts'
import { exactBytes, type OwnBytes } from '../../../../shared/media/web-crypto.ts'
import type { FileChannelError, FileSource } from '../channel/types.ts'
import { notifyDirectPartialsCleared } from '../partials-cleared.ts'
import type { DirectItem } from '../transport/ports.ts'
import { asBytes, type MediaStore, tidily } from '../transport/store.ts'
import type { Partials } from './partials.ts'

const DIRECT_IO_BLOCK_BYTES = 2 * 2 ** 20
/** Equals no hash. */
const REFUSED = 'refused'

/** `origins` are the sides of the store to try, in order. */
export function storedReader(store: MediaStore, item: DirectItem, origins: MediaOrigin[]): FileSource['readChunk'] {
  let sides = origins
  let block: { offset: number; bytes: Uint8Array } = { offset: 0, bytes: new Uint8Array() }

  async function readBlock(offset: number, length: number) {
    for (const side of sides) {
      const found = await store.readRange(item.mediaId, storeExtFor(item), side, offset, length)
      if (!found) continue
      sides = [side]
      if (found.byteLength >= length) return { offset, bytes: asBytes(found) }
    }
    throw new Error('stored item is short')
  }

  return async (offset, length) => {
    if (offset < block.offset || offset + length > block.offset + block.bytes.length) {
      block = await readBlock(offset, Math.max(length, Math.min(DIRECT_IO_BLOCK_BYTES, item.bytes - offset)))
    }
    const start = offset - block.offset
    return exactBytes(block.bytes.subarray(start, start + length))
  }
}

function joined(pieces: readonly Uint8Array[], length: number): OwnBytes {
  const whole = new Uint8Array(length)
  let filled = 0
  for (const piece of pieces) {
    whole.set(piece, filled)
    filled += piece.length
  }
  return whole
}

/** One receive into the store. It ends once: filed, kept for later, or dropped. */
export class StoredReceive {
  readonly #store: MediaStore
  readonly #partials: Partials
  readonly #item: DirectItem
  readonly #origin: MediaOrigin
  #writeId: string | undefined
  #waiting: Uint8Array[] = []
  #waitingBytes = 0
  #resumedAt = 0
  /** With those that still wait. */
  #written = 0
  #batchFailed = false
  #isFiling = false
  #end: 'keep' | 'drop' | undefined
  #chain: Promise<unknown> = Promise.resolve()

  constructor(store: MediaStore, partials: Partials, item: DirectItem, origin: MediaOrigin) {
    this.#store = store
    this.#partials = partials
    this.#item = item
    this.#origin = origin
  }

  /** Every byte is here, so neither the sender nor the session is needed any more. */
  get isFiling(): boolean {
    return this.#isFiling
  }

  async open(): Promise<number> {
    const { mediaId, bytes, sha256 } = this.#item
    await this.#partials.whenSettled(mediaId)
    const { id, offset } = await this.#store.writeResume(mediaId, storeExtFor(this.#item), this.#origin, bytes, sha256)
    if (this.#end) {
      await tidily(this.#end === 'keep' ? this.#store.writeKeep(id) : this.#store.writeAbort(id))
      throw new Error('receive closed')
    }
    this.#writeId = id
    this.#resumedAt = offset
    this.#written = offset
    return offset
  }

  async write(bytes: Uint8Array): Promise<void> {
    if (!this.#writeId) throw new Error('no write session')
    this.#waiting.push(bytes)
    this.#waitingBytes += bytes.length
    this.#written += bytes.length
    if (this.#waitingBytes >= DIRECT_IO_BLOCK_BYTES) await this.#flush(this.#writeId)
  }

  /** The store checks size and hash itself. Returns the item's hash when it has filed the item. */
  finish(): Promise<string> {
    this.#isFiling = true
    const filing = this.#file()
    this.#partials.noteSettling(this.#item.mediaId, filing)
    return filing
  }

  /** A peer that aborts right at the kept offset would do so every time. */
  endAfter({ kind, resumable }: FileChannelError): void {
    const isStuck = kind === 'aborted' && this.#resumedAt > 0 && this.#written === this.#resumedAt
    if (!resumable || isStuck) this.drop()
    else this.keep()
  }

  drop(): void {
    if (this.#end) return
    this.#end = 'drop'
    this.#waiting = []
    this.#partials.fractions.delete(this.#item.mediaId)
    const writeId = this.#release()
    if (writeId) void tidily(this.#store.writeAbort(writeId))
  }

  keep(): void {
    if (this.#batchFailed) this.drop()
    if (this.#end) return
    this.#end = 'keep'
    const writeId = this.#release()
    if (!writeId) return
    const { mediaId, bytes } = this.#item
    if (this.#written > 0 && this.#written < bytes) this.#partials.fractions.put(mediaId, this.#written / bytes)
    else this.#partials.fractions.delete(mediaId)
    const keeping = this.#flush(writeId).then(
      () => this.#store.writeKeep(writeId),
      () => this.#giveUpKept(writeId),
    )
    this.#partials.noteSettling(mediaId, keeping)
  }

  async #file(): Promise<string> {
    try {
      if (this.#writeId) await this.#flush(this.#writeId)
      const writeId = this.#release()
      if (!writeId) return REFUSED
      this.#partials.fractions.delete(this.#item.mediaId)
      await this.#inTurn(() => this.#store.writeFinish(writeId))
      return this.#item.sha256
    } catch {
      this.drop()
      return REFUSED
    }
  }

  async #giveUpKept(writeId: string) {
    this.#partials.fractions.delete(this.#item.mediaId)
    notifyDirectPartialsCleared(this.#item.mediaId)
    await this.#store.writeAbort(writeId)
  }

  #release() {
    const writeId = this.#writeId
    this.#writeId = undefined
    return writeId
  }

  /** Bytes after a failed batch would land at the wrong place, so they fail too. */
  #flush(writeId: string): Promise<void> {
    const batch = joined(this.#waiting.splice(0), this.#waitingBytes)
    this.#waitingBytes = 0
    return this.#inTurn(async () => {
      try {
        if (this.#batchFailed) throw new Error('an earlier write failed')
        if (batch.length > 0) await this.#store.writeAppend(writeId, batch)
      } catch (error) {
        this.#batchFailed = true
        throw error
      }
    })
  }

  #inTurn(call: () => Promise<void>): Promise<void> {
    const turn = this.#chain.then(call, call)
    this.#chain = turn
    return turn
  }
}
