/*
 * Lets a freshly restored account take over pins for its contacts from messages that its own
 * devices once sent. While the seeding period runs, the caller fetches the head pin and the
 * deadline, then offers stored message rows contact by contact. A row counts if a device on the
 * current head signed it, and the newest such row decides the contact's seed. The record holds
 * both the seeds and the send time behind each one, and ending the period drops those times but
 * keeps the seeds.
 */
import type { SeedContext, SeedRow } from '../../../../bridge/secret-records.ts'
import { fromB64 } from '../../../../shared/secret/bytes.ts'
import { orNull } from '../../../../shared/secret/error.ts'
import { HASH_BYTES, KEY_BYTES } from '../../../../shared/secret/limits.ts'
import { decodeHeaderB64 } from '../../../../shared/secret/message/header.ts'
import { verifyMessageHash } from '../../../../shared/secret/message/signature.ts'
import type { MessageHeader } from '../../../../shared/secret/message/types.ts'
import type { CarriedPin, RosterPin } from '../../../../shared/secret/pins/types.ts'
import type { VaultCore } from '../core.ts'
import type { MaybeRecord, RestoreSeed } from '../record.ts'
import { certified, seeding } from '../standing.ts'

/** The row's header when a device of this head signed it. A removed device may have been a thief's. */
function ownHeaderOf(row: SeedRow, head: RosterPin): MessageHeader | null {
  const { header, bytes } = decodeHeaderB64(row.header)
  const isSender = ({ sdId }: { sdId: string }) => sdId === header.from.sdId
  const sender = head.devices.find(isSender)
  // The sender must be this account, on a device that the head lists and does not also count as
  // removed.
  if (header.from.userId !== head.userId || !sender || head.removed.some(isSender)) return null
  const [edPub, ctHash] = [fromB64(sender.edPub, KEY_BYTES, 'edPub'), fromB64(row.ctHash, HASH_BYTES, 'ctHash')]
  return verifyMessageHash(edPub, bytes, ctHash, row.sig) ? header : null
}

/**
 * Turns the recipient part of a header into an unverified pin. Without a roster head in the
 * message the epoch is set to 0, whatever the header says.
 */
const seedFrom = ({ to: { userId, aikPub, epoch, head } }: MessageHeader): CarriedPin => ({
  userId,
  aikPub,
  epoch: head ? epoch : 0,
  rosterHash: head ?? '',
  verified: false,
  tampered: false,
  heldAiks: [],
})

/**
 * Only a strictly later message replaces a seed: after one sent at 500, a row from 500 is refused
 * and one from 501 is taken. A contact without a seed accepts any time.
 */
const isNewest = ({ seeded = {} }: RestoreSeed, { to, sentAt }: MessageHeader) =>
  !Object.hasOwn(seeded, to.userId) || sentAt > (seeded[to.userId] ?? 0)

/** A restored install has no pins. The account's own earlier messages say which keys its contacts had. */
export class Seeding {
  readonly #core: VaultCore

  constructor(core: VaultCore) {
    this.#core = core
  }

  restoreSeedContext(userId: string): Promise<SeedContext | null> {
    return this.#core.withRecord(userId, (record) => {
      const owed = this.#owed(record)
      return owed?.until ? { pin: owed.pin, until: owed.until } : null
    })
  }

  seedContact(userId: string, contactId: string, row: SeedRow): Promise<boolean> {
    return this.#core.withRecord(userId, async (record) => {
      const owed = this.#owed(record)
      // A pin that already exists for the contact wins over any seed, and the account never seeds
      // itself.
      if (!record || !owed || contactId === userId || (await this.#core.pin(userId, contactId))) return false
      // A row that fails to decode is refused like one with a bad signature, so a damaged row does
      // not stop the seeding.
      const header = orNull(() => ownHeaderOf(row, owed.pin))
      if (header?.to.userId !== contactId || !isNewest(owed, header)) return false
      // The seed and its send time go into one save, since `isNewest` relies on the time belonging
      // to the stored seed.
      await this.#core.save({
        ...record,
        seeds: { ...record.seeds, [contactId]: seedFrom(header) },
        restoreSeed: { ...owed, seeded: { ...owed.seeded, [contactId]: header.sentAt } },
      })
      return true
    })
  }

  /** From now on a contact is pinned by first use again. */
  seedEnd(userId: string): Promise<void> {
    return this.#core.withRecord(userId, async (record) => {
      if (record?.restoreSeed) await this.#core.save({ ...record, restoreSeed: undefined })
    })
  }

  #owed(record: MaybeRecord): RestoreSeed | undefined {
    return certified(record) && seeding(record, this.#core.now()) ? record.restoreSeed : undefined
  }
}
