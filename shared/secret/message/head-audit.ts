// A version-2 header signs both accounts' roster hashes. Holding them against the pins finds a server that shows the
// two sides different lists of devices.

import { pinHashAt } from '../pins/queries.ts'
import type { RosterPin } from '../pins/types.ts'
import { heldRosterFor, holdsAik, type ListedDevice, type MaybePin } from './pin-views.ts'
import type { HeaderParty, MessageHeader } from './types.ts'

export type HeadAlert = 'shown-other-list' | 'peer-on-old-keys' | 'unknown-own-aik' | 'own-head-differs'

interface HeadAudit {
  alerts: HeadAlert[]
  /** A head differs from what the pins recorded. */
  split: boolean
  /** The peer's pin should go red. */
  taintPeer: boolean
  /** The own chain should be fetched, and the row judged again. */
  ownFetch: boolean
}

export interface PublicAudit {
  alerts: HeadAlert[]
  taintPeer?: true
  ownFetch?: true
}

export interface AuditContext {
  pins: { own?: MaybePin; peer?: MaybePin }
  /** The own chain was fetched for this version of the row. */
  ownFetched?: boolean
  /** The row arrived live. */
  rowIsNew?: boolean
}

const CLEAN = { split: false, taintPeer: false, ownFetch: false }

function headDiffers(pin: MaybePin, { aikPub, epoch, head }: HeaderParty): boolean {
  const recorded = pin ? pinHashAt(pin, aikPub, epoch) : null
  return head !== undefined && recorded !== null && recorded !== head
}

/** What the peer signed about this account. */
function auditOwnSide(to: HeaderParty, { pins: { own }, ownFetched, rowIsNew }: AuditContext): Partial<HeadAudit> {
  if (!own?.aikPub || to.head === undefined) return {}
  if (to.aikPub === own.aikPub) {
    if (to.epoch > own.epoch) return ownFetched ? { alerts: ['shown-other-list'] } : { ownFetch: true }
    return headDiffers(own, to) ? { split: true, alerts: ['shown-other-list'] } : {}
  }
  const held = heldRosterFor(own, to.aikPub)
  if (held) {
    const isPastEnd = to.epoch > held.finalEpoch || (to.epoch === held.finalEpoch && to.head !== held.finalHash)
    return isPastEnd ? { alerts: ['peer-on-old-keys'] } : {}
  }
  if (holdsAik(own, to.aikPub)) return {}
  if (!ownFetched) return { ownFetch: true }
  return rowIsNew ? { alerts: ['unknown-own-aik'] } : {}
}

/** Only for a header whose signature has verified. */
export function headAudit(
  { from, to }: MessageHeader,
  isMine: boolean,
  signer: ListedDevice,
  senderPin: RosterPin,
  context: AuditContext,
): HeadAudit {
  const { own, peer } = context.pins
  if (isMine) {
    return { ...CLEAN, alerts: headDiffers(own, from) ? ['own-head-differs'] : [], split: headDiffers(peer, to) }
  }
  const audit = { ...CLEAN, alerts: [], ...auditOwnSide(to, context) }
  if (!headDiffers(peer, from)) return audit
  // A removed device may be in a thief's hands: its word must not turn the contact red.
  const taintPeer = !signer.held && senderPin.devices.some(({ sdId }) => sdId === from.sdId)
  return { ...audit, split: true, taintPeer }
}

export const publicAudit = ({ alerts, taintPeer, ownFetch }: HeadAudit): PublicAudit => ({
  alerts,
  ...(taintPeer && { taintPeer }),
  ...(ownFetch && { ownFetch }),
})
