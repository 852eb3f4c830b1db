// Whether this device may seal for a chat now, and whether what it sealed earlier may still go.
import type { SecretVaultState } from '../../../../bridge/secret-records.ts'
import type { HeaderParty } from '../../../../shared/secret/message/types.ts'
import { pinUsable } from '../../../../shared/secret/pins/queries.ts'
import { certifiedOf, type SecretContactEntry, type SecretSyncState, standingOf } from '../identity/state.ts'
import type { DmCore } from './core.ts'
import { headerOf } from './rows.ts'
import type { SecretPendingSend, SendBlock } from './state.ts'

type Head = Pick<HeaderParty, 'aikPub' | 'epoch'>

const CONTACT_BLOCKS: Partial<Record<SecretContactEntry['state'], SendBlock>> = {
  none: 'no-peer-identity',
  refused: 'no-peer-identity',
  changed: 'peer-changed',
  tampered: 'peer-tampered',
}

/** The head that this device signs under. */
export function ownSigns(vault: SecretVaultState | null): Head | null {
  if (vault?.kind === 'certified') return vault
  if (vault?.kind !== 'device' || vault.awaitingKey !== 'answered') return null
  return vault.ownAikPub && vault.ownEpoch ? { aikPub: vault.ownAikPub, epoch: vault.ownEpoch } : null
}

export function sendBlockOf(enabled: boolean, identity: SecretSyncState, peerId: string): SendBlock | null {
  if (!enabled || !identity.enabled) return 'not-enabled'
  if (!ownSigns(identity.vault)) return 'not-certified'
  if (certifiedOf(identity)?.disowned) return 'disowned'
  const contact = identity.contacts[peerId]
  const standing = standingOf(contact)
  if (!identity.claimed && standing !== 'tampered') return 'not-claimed'
  return CONTACT_BLOCKS[standing] ?? (pinUsable(contact?.pin) ? null : 'peer-loading')
}

/** A missing claim blocks nothing: a send waits for it. */
export const isBlocking = (block: SendBlock | null): block is Exclude<SendBlock, 'not-claimed'> =>
  block !== null && block !== 'not-claimed'

const sameHead = (named: Head, held: Head | null | undefined) =>
  named.aikPub === held?.aikPub && named.epoch === held.epoch

type Unsent = Pick<SecretPendingSend, 'peerId' | 'allowsOut'> & { frame?: { header: string } }

/** Null when the frame may go. A frame names the rosters that it was sealed for, and never goes once they have moved. */
export function frameHold(dms: DmCore, { peerId, frame, allowsOut }: Unsent): 'wait' | 'secret-held' | null {
  const header = headerOf(frame)
  if (!header) return 'secret-held'
  const block = dms.sendBlock(peerId)
  if (block === 'peer-loading') return 'wait'
  if (isBlocking(block)) return 'secret-held'
  const { contacts, vault } = dms.identity.state
  if (!sameHead(header.to, contacts[peerId]?.pin) || !sameHead(header.from, ownSigns(vault))) return 'secret-held'
  // Another device may have switched forwarding off meanwhile.
  const isChoiceUnknown = allowsOut && !dms.pages.hasReadNewest(peerId)
  return dms.chains.isAwaited(peerId) || isChoiceUnknown ? 'wait' : null
}

/** As the newest message, it would switch forwarding back on. */
export const undoesChoice = (dms: DmCore, { peerId, allowsOut }: Unsent): boolean =>
  allowsOut === true && !dms.threads.of(peerId).myAllowsOut
