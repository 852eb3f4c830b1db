// The SHA-256 of a file that the page reads and sends in slices.
import { createHash, type Hash } from 'node:crypto'
import type { Clock } from '../../shared/clock.ts'
import { MAX_MEDIA_ATTACHMENTS_PER_MSG } from '../../shared/limits.ts'
import { chunkOf } from './chunk.ts'
import { IdleTable } from './idle-table.ts'

const MAX_HASH_SESSIONS = MAX_MEDIA_ATTACHMENTS_PER_MSG + 6
const HASH_SESSION_TTL_MS = 5 * 60_000

function known(hash: Hash | undefined): Hash {
  if (!hash) throw new Error('unknown hash session')
  return hash
}

export function createHashSessions(clock: Clock) {
  const hashSessions = new IdleTable<Hash>(clock)
  return {
    begin(): string {
      hashSessions.makeRoom(MAX_HASH_SESSIONS, HASH_SESSION_TTL_MS)
      return hashSessions.add(createHash('sha256'))
    },
    feed: (id: unknown, chunk: unknown): void => void known(hashSessions.touch(id)).update(chunkOf(chunk)),
    end: (id: unknown): string => known(hashSessions.take(id)).digest('hex'),
    closeAll: (): void => void hashSessions.takeAll(),
  }
}
