import { addCached, emptyRing, holds, setCurrent } from '../../../../shared/secret/history/ring.ts'
import type { HistoryKeyRing } from '../../../../shared/secret/history/types.ts'
import { hkFromSecret } from '../../../../shared/secret/keys.ts'
import { everHkIds } from '../../../../shared/secret/pins/queries.ts'
import type { PinnedRecord, SecretAccountRecord } from '../record.ts'
import { headHkId } from '../standing.ts'

export const ringOf = ({ hk }: SecretAccountRecord): HistoryKeyRing => hk ?? emptyRing()

export const heldHkIds = ({ current, cache }: HistoryKeyRing): string[] => [
  ...(current ? [current.hkId] : []),
  ...Object.keys(cache),
]

/** The id of the head's history key, when the ring holds that key. */
export function heldHeadId(record: PinnedRecord): string | null {
  const hkId = headHkId(record.ownPin)
  return hkId && holds(ringOf(record), hkId) ? hkId : null
}

/** The head's key becomes the current one, an earlier roster's key is cached, and any other is not taken. */
export function withListedHk<Record extends PinnedRecord>(record: Record, sk: Uint8Array): Record {
  const { hkId } = hkFromSecret(sk)
  if (hkId === headHkId(record.ownPin)) return { ...record, hk: setCurrent(ringOf(record), sk) }
  return everHkIds(record.ownPin).has(hkId) ? { ...record, hk: addCached(ringOf(record), { hkId, sk }) } : record
}
