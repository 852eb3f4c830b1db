// The account changed its AIK, and the person must accept that.

import { ensure } from '../error.ts'
import { verifyResetLink } from '../roster/account-signatures.ts'
import { listedEver } from '../roster/chain.ts'
import { addHeld, heldAikOf, heldRosterOf, keyOnly, remember } from './held.ts'
import { everHkIds } from './queries.ts'
import { checkOwnLinkedStart, sdIdsOf } from './start.ts'
import { type PinEvent, type RosterPage, type RosterPin, START } from './types.ts'

/** "closing": a linked start that follows the very head of the pin, so the devices that it lists live on. */
type Hop = 'unlinked' | 'linked' | 'closing' | 'rollback'

function hasValidLink(base: RosterPin, start: RosterPin, { link, inbound }: RosterPage): boolean {
  const found = link ?? (inbound?.toAikPub === start.aikPub ? { ...inbound, sig: inbound.link } : undefined)
  return (
    found?.fromAikPub === base.aikPub &&
    verifyResetLink(found.sig, base.userId, base.aikPub, start.aikPub, start.rosterHash)
  )
}

function judgeHop(base: RosterPin, fromSeed: boolean, start: RosterPin, page: RosterPage): Hop {
  if (!hasValidLink(base, start, page)) return 'unlinked'
  if (fromSeed || start.v2?.start !== START.linked) return 'linked'
  const verdict = checkOwnLinkedStart(base, page.entries[0])
  ensure(verdict !== 'bad', 'bad-chain', 'linked start')
  return ({ ok: 'closing', unknown: 'unlinked', rollback: 'rollback' } as const)[verdict]
}

/** `start`, the pin of the new chain's first roster, with what it inherits from `base`. */
export function changeIdentity(
  base: RosterPin,
  fromSeed: boolean,
  start: RosterPin,
  page: RosterPage,
  events: PinEvent[],
  now: number,
): RosterPin | 'rollback' {
  const hk = start.v2?.hk
  ensure(!hk || !listedEver(everHkIds(base), hk.hkPub), 'bad-chain', 'an HK never returns')
  const hop = judgeHop(base, fromSeed, start, page)
  if (hop === 'rollback') return hop

  // Until the person accepts, further changes count from the AIK that they last accepted.
  const earlier = base.pendingChange ?? { fromAikPub: base.aikPub, linked: true, wasVerified: base.verified }
  const linked = earlier.linked && hop !== 'unlinked'
  events.push({ kind: 'reset', fromAikPub: base.aikPub, linked })

  const closing = hop === 'closing'
  const heldRosters =
    fromSeed || base.tampered
      ? base.heldRosters
      : addHeld(base.heldRosters, [heldRosterOf(base, closing ? sdIdsOf(start) : new Set(), closing)])
  return {
    ...start,
    pinnedAt: base.pinnedAt,
    heldAiks: remember(base.heldAiks, fromSeed ? keyOnly(base.aikPub) : heldAikOf(base), earlier.fromAikPub),
    pendingChange: { fromAikPub: earlier.fromAikPub, linked, wasVerified: earlier.wasVerified, at: now },
    ...(base.tampered && { tampered: base.tampered }),
    ...(heldRosters && { heldRosters }),
  }
}
