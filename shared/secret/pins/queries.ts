// What can be read off a pin. Loads no cryptography.

import { ensure } from '../error.ts'
import type { HkListing } from '../history/types.ts'
import type { RosterHead } from '../roster/chain.ts'
import { type SecretRosterV2, ZERO_HASH_B64 } from '../roster/types.ts'
import { isKeyText, type PinAsk, type RosterPin, START } from './types.ts'

type MaybePin = RosterPin | null | undefined

/** A side walk doesn't make a pin unusable. */
export const pinUsable = (pin: MaybePin): boolean =>
  Boolean(pin && !pin.pendingChange && !pin.tampered && !pin.partial && !pin.floor)

export const askAfter = ({ aikPub, epoch }: Pick<RosterPin, 'aikPub' | 'epoch'>): PinAsk =>
  epoch > 0 ? { aikPub, sinceEpoch: epoch } : { aikPub }

/** The page that would move the pin on. */
export function pinAsk(pin: MaybePin): PinAsk {
  if (!pin) return {}
  const { side } = pin
  if (side?.ended) return side.restarted ? {} : askAfter(pin)
  if (side?.needPrev !== undefined) return askAfter(side.prev ?? pin)
  const link = side?.links[side.hop]
  if (link) return askAfter({ aikPub: link.toAikPub, epoch: side?.chain?.epoch ?? 0 })
  return isKeyText(pin.aikPub) ? askAfter(pin) : {}
}

/** Below the head, only version-2 epochs are known, and only the newest thousand. */
export function pinHashAt(pin: RosterPin, aikPub: string, epoch: number): string | null {
  if (aikPub !== pin.aikPub) return null
  return epoch === pin.epoch ? pin.rosterHash : (pin.hashes?.[epoch] ?? null)
}

export const walkedPast = (pin: RosterPin, hash: string): boolean => Object.values(pin.hashes ?? {}).includes(hash)

/** Whether the account has left this AIK. */
export const hasLeft = (pin: RosterPin, aikPub: string): boolean =>
  pin.heldAiks.some((held) => held.aikPub === aikPub) || pin.pendingChange?.fromAikPub === aikPub

/** The history key and recovery entry that were in force at an epoch, as a roster without devices. */
export function pinRosterAt(pin: MaybePin, aikPub: string, epoch: number): SecretRosterV2 | null {
  if (!pin?.v2 || aikPub !== pin.aikPub || epoch < pin.v2.since || epoch > pin.epoch) return null
  const { log = [], start } = pin.v2
  const entry = log.findLast((logged) => logged.epoch <= epoch)
  if (!entry) return null
  const firstListed = log.find(({ hkPub }) => hkPub === entry.hkPub) ?? entry
  return {
    userId: pin.userId,
    aikPub,
    epoch,
    prevHash: ZERO_HASH_B64,
    linkedStart: epoch === 1 && (start === START.linked || start === START.restored),
    restoredStart: epoch === 1 && start === START.restored,
    devices: [],
    hk: entry.hkPub ? { hkPub: entry.hkPub, hkEpoch: firstListed.epoch } : null,
    recovery: entry.recovery,
  }
}

export function pinHkListing(pin: MaybePin): HkListing {
  if (!pin) return { order: [], complete: false }
  const earlier = (pin.heldRosters ?? []).flatMap(({ hkIds }) => hkIds.toReversed())
  return {
    order: [...new Set([...earlier, ...(pin.hkIds ?? [])])],
    complete: !pin.partial && !pin.floor && pin.v2?.start === START.unlinked,
  }
}

export function everHkIds(pin: RosterPin): Set<string> {
  const { heldRosters = [], side } = pin
  const chains = [pin, ...heldRosters, ...(side?.held ?? []), side?.prev, side?.chain]
  return new Set(chains.flatMap((chain) => chain?.hkIds ?? []))
}

export function headOf({ aikPub, epoch, rosterHash, devices }: RosterPin): RosterHead {
  return { aikPub, epoch, hash: rosterHash, devices }
}

/** `prevHash` and the two flags are placeholders. */
export function headV2({ userId, aikPub, epoch, devices, v2 }: RosterPin): SecretRosterV2 {
  ensure(v2, 'bad-chain', 'not a v2 head')
  const placeholders = { prevHash: ZERO_HASH_B64, linkedStart: false, restoredStart: false }
  return { userId, aikPub, epoch, ...placeholders, devices, hk: v2.hk, recovery: v2.recovery }
}
