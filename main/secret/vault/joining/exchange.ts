// The newcomer's half of one exchange: reading the offer, making the hello, opening the key frame.

import { orNull } from '../../../../shared/secret/error.ts'
import { frameB64, PROVISION_FRAME_V2, provisionBytes } from '../../../../shared/secret/provisioning/frame.ts'
import { type NewcomerRun, newcomerHello, newcomerHelloV2 } from '../../../../shared/secret/provisioning/hello.ts'
import {
  newcomerOpenKey,
  newcomerOpenKeyV2,
  type ReceivedKey,
} from '../../../../shared/secret/provisioning/key-frame.ts'
import type { KeyPayload, KeyPayloadV2 } from '../../../../shared/secret/provisioning/key-payload.ts'
import { decodeOffer, decodeOfferV2, type Offer } from '../../../../shared/secret/provisioning/offer.ts'
import { newProvisionEphemeral } from '../../../../shared/secret/provisioning/run-keys.ts'
import { keysOf } from '../keys.ts'
import type { SecretAccountRecord } from '../record.ts'
import type { JoiningRun, RunExchange } from '../run.ts'

export interface Approver {
  aSdId: string
  aPub: Uint8Array
  v2: boolean
  /** Of a pair QR. */
  ticket?: string
}

/**
 * Both frame versions end up in this one type, so the fields that only version 2 brings are
 * optional, and `adopted` has to cope without them.
 */
export type Received = ReceivedKey<KeyPayload & Partial<KeyPayloadV2>>

/** Null for a version-2 offer of someone who didn't read this run's code. A wrong version-1 offer throws. */
export function readOffer({ userId, secret }: JoiningRun, data: string): (Offer & Approver) | null {
  const bytes = provisionBytes(data)
  // The first byte picks the version. Data that yields no bytes has no first byte, so it takes the
  // version-1 path too.
  if (bytes?.[0] !== PROVISION_FRAME_V2) return { ...decodeOffer(data, userId), v2: false }
  const offer = decodeOfferV2(bytes, userId, secret)
  // A null offer passes through as it is, so the caller can tell a foreign code from an offer that
  // made `decodeOffer` throw.
  return offer && { ...offer, v2: true }
}

function helloFor(run: NewcomerRun, { v2, ticket = '' }: Approver) {
  if (!v2) return newcomerHello(run)
  // A ticket overrides the flow. A scanned pair QR comes in from `newExchange` with 'link', and
  // its hello is made with 'pair'. The version-1 hello ignores the ticket.
  const { frame, transcript } = newcomerHelloV2({ ...run, flow: ticket ? 'pair' : run.flow, ticket })
  return { data: frameB64(frame), transcript }
}

export function newExchange(
  { userId, secret, scanned, takeover }: JoiningRun,
  record: SecretAccountRecord,
  approver: Approver,
  at: number,
): { exchange: RunExchange; hello: string } {
  const { aSdId, aPub, v2 } = approver
  const { label, platform } = record
  // On a takeover the hello names the freshly minted keys, while the stored record keeps the old
  // ones. `#adopt` later compares its keys with this `nEdPub`.
  const { xPub: nXPub, edPub: nEdPub, edSk: nEdSk } = keysOf(takeover ?? record)
  const flow = scanned ? 'link' : 'code'
  // Each exchange gets its own ephemeral key, so sessions that answer the same code don't share
  // one. The secret stays in `run`, because `openKey` needs it again.
  const eph = newProvisionEphemeral()
  const run: NewcomerRun = { flow, userId, aSdId, aPub, secret, eph, nXPub, nEdPub, nEdSk, label, platform }
  const { data, transcript } = helloFor(run, approver)
  return { exchange: { run, transcript, at, v2 }, hello: data }
}

/**
 * The run and transcript must be those of the hello that was sent to this session. Whatever the
 * opening throws becomes null, so the caller can't tell an altered frame from one meant for
 * another exchange.
 */
export const openKey = ({ run, transcript, v2 }: RunExchange, data: string): Received | null =>
  orNull(() => (v2 ? newcomerOpenKeyV2(run, transcript, data, run.userId) : newcomerOpenKey(run, transcript, data)))
