// Large items arrive in slices, and are filed only when size and hash are as announced. The bytes of a resumable write
// that stops halfway are kept for a day, as a partial.
import { createHash, type Hash } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import { DAY_MS } from '../../shared/days.ts'
import { SHA256_HEX_RE } from '../../shared/media/store-names.ts'
import { chunkOf } from '../files/chunk.ts'
import { closeQuietly, hashOfFile, remove, statOf, succeeds } from '../files/disk.ts'
import { IdleTable } from '../files/idle-table.ts'
import { OWNER_ONLY } from '../state-file.ts'
import { unsentError } from './filing.ts'
import { removeAll } from './folders.ts'
import type { StoreParts } from './items.ts'
import { type PlacedItem, requirePlacedItem, requireSize } from './names.ts'

const MAX_WRITE_SESSIONS = 8
const WRITE_SESSION_TTL_MS = 10 * 60_000
/**
 * Counted from the file's last change, so each slice that arrives starts the day again.
 */
const PARTIAL_KEEP_MS = DAY_MS
const MAX_PARTIALS = 16

/**
 * Nothing here is checked yet. `begin` and `resume` both pass it through `announced` before they
 * touch a file.
 */
type Announcement = [mediaId: unknown, ext: unknown, origin: unknown, bytes: unknown, sha256: unknown]

interface Announced extends PlacedItem {
  expected: number
  sha256: string
}

/**
 * Handle, hash and count have to describe the same bytes, or `#file` refuses the item at the end.
 */
interface OpenPart {
  part: string
  handle: FileHandle
  /** Of everything in the file so far. */
  hash: Hash
  written: number
}

interface WriteSession extends Announced, OpenPart {
  /**
   * True when the part lies in the partials folder under its media id, where a later resume can
   * find it.
   */
  partial: boolean
}

/**
 * Its promise may settle only when the part is no longer needed, since a resume of the same part
 * waits for that.
 */
type LastStep = (session: WriteSession) => Promise<unknown>

function announced(...[mediaId, ext, origin, bytes, sha256]: Announcement): Announced {
  const item = requirePlacedItem(mediaId, ext, origin)
  const expected = requireSize(item, bytes)
  if (typeof sha256 !== 'string' || !SHA256_HEX_RE.test(sha256)) throw new Error('invalid sha256')
  return { ...item, expected, sha256 }
}

function known(session: WriteSession | undefined): WriteSession {
  if (!session) throw new Error('no such write')
  return session
}

/**
 * A failed stat gives -1, which equals no real size, so the comparisons of both callers fail as
 * they should.
 */
const sizeOf = (handle: FileHandle) =>
  handle.stat().then(
    ({ size }) => size,
    () => -1,
  )

/**
 * The 'w' flag empties a file that is already there, so a partial that can't be continued starts
 * again from zero.
 */
async function openEmpty(part: string): Promise<OpenPart> {
  return { part, handle: await open(part, 'w', OWNER_ONLY), hash: createHash('sha256'), written: 0 }
}

/** Null when what is kept there can't be continued. */
async function openKept(part: string, expected: number, now: number): Promise<OpenPart | null> {
  const status = await statOf(part)
  // A missing file, something that is no file and a partial past its day all count as 0 bytes, and
  // so as nothing to continue.
  const written = status?.isFile() && now - status.mtimeMs <= PARTIAL_KEEP_MS ? status.size : 0
  // The running hash isn't stored, so it is rebuilt from the kept bytes. With 1000 bytes expected,
  // a partial of 400 is continued, while one of 1000 or more is started over.
  const hash = written > 0 && written < expected && (await hashOfFile(part).catch(() => null))
  if (!hash) return null
  const handle = await open(part, 'a', OWNER_ONLY)
  // The file could have changed between hashing and opening. With another size the hash would no
  // longer cover its content, so it isn't continued.
  if ((await sizeOf(handle)) === written) return { part, handle, hash, written }
  await closeQuietly(handle)
  return null
}

async function abortWrite({ handle, part }: WriteSession) {
  await closeQuietly(handle)
  await remove(part)
}

/**
 * A write from `begin` lies under a staging path that no later write asks for, so keeping its
 * bytes would be of no use.
 */
const keepWrite = (session: WriteSession) => (session.partial ? closeQuietly(session.handle) : abortWrite(session))

/**
 * Without extension or origin: an id has one partial at most, whatever it is announced as. The id
 * must have been checked, as it becomes part of a path.
 */
const partialName = (mediaId: string) => `${mediaId}.part`

/**
 * A session lives in the table from `#add` until one call takes it out, and that call alone runs
 * its last step, through `#leave`. Appends and ends that come later find no such write.
 */
export class Writes {
  readonly #parts: StoreParts
  readonly #writeSessions: IdleTable<WriteSession>
  /** The partials that a resume is about to open. */
  readonly #resuming = new Set<string>()
  /** The last steps of writes that have left the table, and may still need their part. */
  readonly #endings = new Set<{ part: string; ended: Promise<unknown> }>()

  constructor(parts: StoreParts) {
    this.#parts = parts
    this.#writeSessions = new IdleTable(parts.clock)
  }

  async begin(...announcement: Announcement): Promise<string> {
    const item = announced(...announcement)
    if (this.#parts.unsent.wasUnsentThisRun(item.mediaId)) throw unsentError()
    return this.#add({ ...item, ...(await openEmpty(await this.#parts.filing.stagingPath())), partial: false })
  }

  /** `offset` is how many bytes are held already. */
  async resume(...announcement: Announcement): Promise<{ id: string; offset: number }> {
    const { folders, clock } = this.#parts
    const item = announced(...announcement)
    await this.#refuseIfUnsent(item.mediaId)
    const part = folders.pathOf('partials', partialName(item.mediaId))
    // From here until `#add` the part belongs to no session in the table, and without this mark
    // `prunePartials` could remove it.
    this.#resuming.add(part)
    try {
      // The file never has two writers.
      await this.#end(keepWrite, (session) => session.part === part)
      // A write that is just finishing or aborting has left the table, so `#end` can't find it,
      // but it may still move or remove this part.
      await Promise.all([...this.#endings].map((ending) => ending.part === part && ending.ended))
      await this.prunePartials()
      await folders.placeFor('partials', partialName(item.mediaId))
      const opened = (await openKept(part, item.expected, clock.now())) ?? (await openEmpty(part))
      const id = await this.#add({ ...item, ...opened, partial: true })
      // The message may have been unsent during the pauses above. The session is in the table by
      // now, so the refusal also closes and removes it.
      await this.#refuseIfUnsent(item.mediaId)
      return { id, offset: opened.written }
    } finally {
      this.#resuming.delete(part)
    }
  }

  async append(id: unknown, content: unknown): Promise<void> {
    const session = known(this.#writeSessions.touch(id))
    const chunk = chunkOf(content)
    // Checked before anything is written: with 900 of 1000 bytes held, a slice of 100 fits, and
    // one of 101 ends the write.
    if (session.written + chunk.length > session.expected) {
      await this.abort(id)
      throw new Error('media payload out of range')
    }
    session.hash.update(chunk)
    // On a file handle `writeFile` goes on from the current position, so the slices line up one
    // after another.
    await session.handle.writeFile(chunk)
    // Counted only when written, so a slice that failed to reach the disk leaves the write
    // incomplete for `finish`.
    session.written += chunk.length
  }

  /** After a failure the bytes are gone, also those of a partial. */
  async finish(id: unknown): Promise<void> {
    await this.#leave(known(this.#writeSessions.take(id)), (session) => this.#file(session))
  }

  async abort(id: unknown): Promise<void> {
    const session = this.#writeSessions.take(id)
    if (session) await this.#leave(session, abortWrite)
  }

  /** Only a resumable write keeps its bytes. */
  async keep(id: unknown): Promise<void> {
    const session = this.#writeSessions.take(id)
    if (session) await this.#leave(session, keepWrite)
  }

  closeAll(): Promise<void> {
    return this.#end(keepWrite, () => true)
  }

  /** Ends every write of the item, and removes its partial. */
  async abortItem(mediaId: string): Promise<void> {
    // Matches by id, so writes from `begin` end too, whereas `dropPartial` finds only those on the
    // partial's path.
    await this.#end(abortWrite, (session) => session.mediaId === mediaId)
    await this.dropPartial(mediaId)
  }

  async dropPartial(mediaId: string): Promise<void> {
    const part = this.#parts.folders.pathOf('partials', partialName(mediaId))
    await this.#end(abortWrite, (session) => session.part === part)
    await remove(part)
  }

  /** Returns the bytes freed. */
  async clearPartials(): Promise<number> {
    const { folders } = this.#parts
    // Kept, not aborted, so that their bytes are still on disk to be counted as freed.
    await this.#end(keepWrite, ({ partial }) => partial)
    const { bytes } = await removeAll(await folders.filesIn('partials'))
    await remove(folders.pathOf('partials'))
    return bytes
  }

  /** Removes the partials that are too old, and the oldest of too many. Those in use stay, and count. */
  async prunePartials(): Promise<void> {
    const { folders, clock } = this.#parts
    const files = await folders.filesIn('partials')
    const writing = this.#writeSessions.entries().flatMap(({ partial, part }) => (partial ? [part] : []))
    const inUse = new Set([...writing, ...this.#resuming])
    const newestFirst = files.filter(({ path }) => !inUse.has(path)).sort((a, b) => b.modifiedAt - a.modifiedAt)
    // With 3 partials in use there is room for 13 others, so those from index 13 on, the oldest,
    // go.
    const room = MAX_PARTIALS - inUse.size
    await removeAll(
      newestFirst.filter(({ modifiedAt }, at) => at >= room || clock.now() - modifiedAt > PARTIAL_KEEP_MS),
    )
  }

  async #file(session: WriteSession): Promise<void> {
    const { handle, written, expected, hash, sha256, part } = session
    try {
      if (written !== expected || (await sizeOf(handle)) !== expected) throw new Error('media payload incomplete')
      if (hash.digest('hex') !== sha256) throw new Error('media hash mismatch')
      // The bytes are flushed before the item is filed, so that a crash is less likely to leave a
      // filed item with missing content.
      await handle.sync()
      await handle.close()
      // The check is handed on as a function, because the item can be unsent while the file is
      // synced and closed.
      await this.#parts.filing.file(part, session, this.#parts.unsent.wasUnsentThisRun)
    } catch (error) {
      await abortWrite(session)
      throw error
    }
  }

  async #add(session: WriteSession): Promise<string> {
    // Room is made before the new session is added, so it can't be evicted itself. Evicted
    // partials keep their bytes for a resume.
    const evicted = this.#writeSessions.makeRoom(MAX_WRITE_SESSIONS, WRITE_SESSION_TTL_MS)
    const id = this.#writeSessions.add(session)
    await Promise.all(evicted.map((one) => this.#leave(one, keepWrite)))
    return id
  }

  async #end(how: LastStep, matches: (session: WriteSession) => boolean) {
    await Promise.all(this.#writeSessions.takeAll(matches).map((session) => this.#leave(session, how)))
  }

  /** For every write that was taken out of the table. The next one to the same part waits for it. */
  async #leave(session: WriteSession, how: LastStep) {
    // There is no pause between taking a session out, starting its last step and noting it in
    // `#endings`, so a resume finds it in one place or the other.
    const step = how(session)
    const ending = { part: session.part, ended: succeeds(step) }
    this.#endings.add(ending)
    try {
      await step
    } finally {
      this.#endings.delete(ending)
    }
  }

  async #refuseIfUnsent(mediaId: string) {
    if (!this.#parts.unsent.wasUnsentThisRun(mediaId)) return
    await this.dropPartial(mediaId)
    throw unsentError()
  }
}
