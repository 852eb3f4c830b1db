// Files from friends, written straight to the place that the person picked. The page knows a grant's id, never a path.
import { type FileHandle, open } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Clock } from '../../shared/clock.ts'
import { log } from '../log.ts'
import { pathlessErrorText } from '../pathless-error.ts'
import { codeOf } from '../state-file.ts'
import { chunkOf } from './chunk.ts'
import { closeQuietly, hashOfFile, remove, statOf } from './disk.ts'
import { IdleTable } from './idle-table.ts'
import type { Receipts } from './receipts.ts'
import { partPathBeside, type SavedCopies, type SavePlace } from './saved-copies.ts'

const MAX_SAVE_GRANTS = 32
const SAVE_GRANT_TTL_MS = 60 * 60_000
const NO_ROOM_CODES = ['ENOSPC', 'EDQUOT']

interface SaveGrant {
  place: SavePlace
  /** The file that this grant created to grow in. No other grant or program knows of it. */
  part?: string
  writer?: FileHandle
  /** The writer before, which closes only when its last write has ended. */
  closing?: Promise<unknown>
  /** Set once the file is whole, and on its way to its place. */
  finishing?: Promise<void>
}

interface Writing {
  grant: SaveGrant
  part: string
  writer: FileHandle
}

/** The reason goes into the log; the page learns only what failed. */
const guarded = <Result>(what: string, step: Promise<Result>): Promise<Result> =>
  step.catch((error) => {
    log('error', `files: ${what} failed — ${pathlessErrorText(error)}`)
    throw new Error(`${what} failed`)
  })

/** A failed write is shown in the file's bubble, so a full disk is told in words. */
function failPlainly(error: unknown): never {
  throw NO_ROOM_CODES.includes(codeOf(error)) ? new Error('the disk is full', { cause: error }) : error
}

async function closeWriter(grant: SaveGrant) {
  const { writer, closing } = grant
  grant.writer = undefined
  grant.closing = Promise.all([closing, closeQuietly(writer)])
  await grant.closing
}

/** Without its grant, nothing could ever continue a part file. */
async function discard(grant: SaveGrant) {
  await closeWriter(grant)
  if (grant.part) await remove(grant.part)
}

/** A whole file still gets to its place; half of one goes. */
async function end(grant: SaveGrant) {
  await grant.finishing?.catch(() => {})
  await discard(grant)
}

async function openPart(grant: SaveGrant, append: boolean) {
  const part = grant.part ?? partPathBeside(grant.place.path)
  const offset = append && grant.part ? ((await statOf(part))?.size ?? 0) : 0
  const reopen = offset > 0 ? 'a' : 'w'
  const writer = await open(part, grant.part ? reopen : 'wx')
  // Another open of the same grant may have finished meanwhile.
  const overtaken = { ...grant, part: grant.part === part ? undefined : grant.part }
  Object.assign(grant, { part, writer })
  await discard(overtaken)
  return offset
}

export class Saves {
  readonly #saveGrants: IdleTable<SaveGrant>
  readonly #copies: SavedCopies
  readonly #receipts: Receipts

  constructor(copies: SavedCopies, receipts: Receipts, clock: Clock) {
    this.#saveGrants = new IdleTable(clock)
    this.#copies = copies
    this.#receipts = receipts
  }

  async choose(name: unknown): Promise<{ id: string; name: string } | null> {
    const place = await this.#copies.choosePlace(name)
    if (!place) return null
    const swept = this.#saveGrants.makeRoom(MAX_SAVE_GRANTS, SAVE_GRANT_TTL_MS, ({ writer }) => !writer)
    const id = this.#saveGrants.add({ place })
    await Promise.all(swept.map(discard))
    return { id, name: basename(place.path) }
  }

  /** Returns the offset at which the next bytes belong. */
  async open(id: unknown, append: boolean): Promise<number> {
    const grant = this.#touch(id)
    await closeWriter(grant)
    const offset = await guarded('open save target', openPart(grant, append))
    if (this.#saveGrants.get(id)) return offset
    await discard(grant)
    throw new Error('save target cancelled')
  }

  async append(id: unknown, chunk: unknown): Promise<void> {
    await this.#writing(id).writer.writeFile(chunkOf(chunk)).catch(failPlainly)
  }

  async finalize(id: unknown, transferId: unknown): Promise<void> {
    const writing = this.#writing(id)
    writing.grant.finishing = this.#finish(id, transferId, writing)
    await writing.grant.finishing
  }

  /** A file that is at the target stays until the rename has replaced it. */
  async #finish(id: unknown, transferId: unknown, { grant, part, writer }: Writing): Promise<void> {
    await writer.sync().catch(failPlainly)
    await writer.close().catch(failPlainly)
    grant.writer = undefined
    const path = await guarded('commit save target', this.#copies.put(part, grant.place))
    await this.#receipts.record(transferId, path)
    this.#saveGrants.take(id)
  }

  /** Without `forGood`, the bytes stay for another attempt. */
  async abort(id: unknown, forGood: boolean): Promise<void> {
    const grant = forGood ? this.#saveGrants.take(id) : this.#saveGrants.get(id)
    if (grant) await (forGood ? end(grant) : closeWriter(grant))
  }

  async hash(id: unknown): Promise<string> {
    const { place, part = place.path } = this.#touch(id)
    const hashing = hashOfFile(part).catch(() => hashOfFile(place.path))
    return (await guarded('hash received file', hashing)).digest('hex')
  }

  /** Whether a file is half there. */
  isBusy(): boolean {
    return this.#saveGrants.entries().some(({ part }) => part)
  }

  async closeAll(): Promise<void> {
    await Promise.all(this.#saveGrants.takeAll().map(end))
  }

  #touch(id: unknown): SaveGrant {
    const grant = this.#saveGrants.touch(id)
    if (!grant) throw new Error('unknown save target')
    return grant
  }

  #writing(id: unknown): Writing {
    const grant = this.#saveGrants.get(id)
    if (!grant?.writer || !grant.part) throw new Error('no open writer')
    return { grant, part: grant.part, writer: grant.writer }
  }
}
