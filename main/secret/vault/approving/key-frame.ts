// What the approver hands over once the person has agreed.

import { carryPin } from '../../../../shared/secret/pins/carried.ts'
import { type CarriedPin, isKeyText } from '../../../../shared/secret/pins/types.ts'
import { approverKeyFrame, approverKeyFrameV2, type SentKey } from '../../../../shared/secret/provisioning/key-frame.ts'
import {
  CARRIED_PINS_BUDGET,
  carriedPinV2Bytes,
  keyPayloadV2ExtraBytes,
} from '../../../../shared/secret/provisioning/key-payload.ts'
import { carriedPinBytes } from '../../../../shared/secret/provisioning/pin-records.ts'
import type { VaultCore } from '../core.ts'
import { aikBytes } from '../keys.ts'
import { headHkSecret } from '../publishing/roster-keys.ts'
import type { HolderRecord, SecretAccountRecord } from '../record.ts'
import type { ApprovingRun, ProvenHello } from '../run.ts'

/** The verified contacts first: they lose most by starting as a first contact. */
export async function contactsToCarry(core: VaultCore, { userId, pinIds }: SecretAccountRecord): Promise<CarriedPin[]> {
  const pins = await Promise.all(pinIds.map((contactId) => core.pin(userId, contactId)))
  return pins
    .flatMap((pin) =>
      pin && pin.epoch >= 1 && isKeyText(pin.aikPub) && isKeyText(pin.rosterHash) ? carryPin(pin) : [],
    )
    .sort((a, b) => Number(b.verified) - Number(a.verified))
}

/** A pin that is too large for what is left is skipped, and smaller ones after it still go in. */
export function fitting<Pin>(pins: readonly Pin[], budget: number, sizeOf: (pin: Pin) => number): Pin[] {
  const taken: Pin[] = []
  let left = budget
  for (const pin of pins) {
    const size = sizeOf(pin)
    if (size > left) continue
    taken.push(pin)
    left -= size
  }
  return taken
}

/** Null when this install lacks a key that a version-2 newcomer needs. */
export function keyFrameFor(
  { run, v2 }: ApprovingRun,
  hello: ProvenHello,
  record: HolderRecord,
  contacts: readonly CarriedPin[],
): SentKey | null {
  const { ownPin: head, burnedSdIds = [] } = record
  const common = {
    aikSk: aikBytes(record.aikSk),
    own: { epoch: head.epoch, rosterHash: head.rosterHash },
    burned: [...burnedSdIds, ...head.removed.map(({ sdId }) => sdId)],
  }
  if (!v2) {
    const pins = fitting(contacts, CARRIED_PINS_BUDGET, carriedPinBytes)
    return approverKeyFrame(run, hello, hello.transcript, { ...common, pins })
  }
  const hkSk = headHkSecret(record)
  const anchor = head.v2?.recovery ? record.anchor : undefined
  if (!hkSk || (head.v2?.recovery && !anchor)) return null
  // The own pin's held rosters let the newcomer read what was written under earlier AIKs.
  const budget = CARRIED_PINS_BUDGET - keyPayloadV2ExtraBytes(anchor)
  const pins = fitting([carryPin(head), ...contacts], budget, carriedPinV2Bytes)
  return approverKeyFrameV2(run, hello.nPub, hello.transcript, { ...common, pins, hkSk, anchor }, record.userId)
}
