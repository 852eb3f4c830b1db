// The four ways in which an approver's run begins.

import type { ApproveBegun, ApproveHow, Fingerprint } from '../../../../bridge/secret-records.ts'
import { b64u } from '../../../../shared/secret/bytes.ts'
import {
  buildPairQr,
  isPairTicket,
  newLinkSecret,
  newPairSecret,
  parseApprovalCode,
  parseApprovalQr,
} from '../../../../shared/secret/provisioning/codes.ts'
import { demand, frameB64 } from '../../../../shared/secret/provisioning/frame.ts'
import { encodeOffer, encodeOfferV2 } from '../../../../shared/secret/provisioning/offer.ts'
import { newProvisionEphemeral } from '../../../../shared/secret/provisioning/run-keys.ts'
import { keysOf, sdIdOf } from '../keys.ts'
import type { HolderRecord } from '../record.ts'
import type { ApprovingRun } from '../run.ts'
import { fingerprintOf } from '../standing.ts'

/** "qr" is for a host with a camera. */
export type OfferHow = ApproveHow | { kind: 'qr'; raw: string }

export interface PairHow {
  kind: 'pair'
  ticket: string
}

/** The QR is for the main process's own window, and never for the page. */
export interface PairBegun {
  ownFingerprint: Fingerprint
  pairQr: string
}

/**
 * `secret` sits beside the entry fields here, and newApprovingRun splits it off again so that it
 * is stored inside `run` and nowhere else on the result.
 */
type Flow = Pick<ApprovingRun, 'via' | 'toSdId' | 'pair'> & { secret: Uint8Array }

/**
 * Link and pair mint a new secret, while a scan and a typed code take theirs out of the text they
 * are given. Input that fails a `demand` stops here, before a run or its ephemeral key exists.
 */
function flowOf(how: OfferHow | PairHow, { userId, ownPin }: HolderRecord): Flow {
  if (how.kind === 'link') return { via: 'link', secret: newLinkSecret() }
  if (how.kind === 'pair') {
    demand(ownPin.v2 && isPairTicket(how.ticket), 'no pair flow here')
    return { via: 'pair', secret: newPairSecret(), pair: { ticket: how.ticket } }
  }
  if (how.kind === 'qr') {
    const qr = parseApprovalQr(how.raw)
    // When nothing could be parsed, `qr?.userId` is undefined, so this one test refuses both an
    // unreadable QR and one of another account.
    demand(qr?.userId === userId, "not this account's approval QR")
    return { via: 'scan', secret: qr.secret, toSdId: qr.sdId }
  }
  const secret = parseApprovalCode(how.code)
  demand(secret, 'not an approval code')
  return { via: 'code', secret }
}

export function newApprovingRun(record: HolderRecord, how: OfferHow | PairHow, started: number): ApprovingRun {
  const { userId, ownPin } = record
  const { secret, ...entry } = flowOf(how, record)
  // Four entries become two flows: link and pair run as 'link', scan and code as 'code'. So `flow`
  // alone can't tell a pair run from a link run, and `via` or `pair` has to be asked.
  const flow = entry.via === 'link' || entry.via === 'pair' ? 'link' : 'code'
  const run = { flow, userId, aSdId: sdIdOf(record), eph: newProvisionEphemeral(), secret } as const
  return { role: 'approver', userId, started, run, ...entry, v2: Boolean(ownPin.v2), bad: new Map(), badTotal: 0 }
}

/** What reaches the newcomer first: a QR's contents, or an offer. */
export function invitationOf({ run, v2, pair, toSdId }: ApprovingRun, record: HolderRecord): ApproveBegun | PairBegun {
  const { flow, userId, aSdId, eph, secret } = run
  const ownFingerprint = fingerprintOf(record)
  // This has to come before the test of `flow`: a pair run has the flow 'link' too, and would
  // otherwise be answered with a link.
  if (pair) return { ownFingerprint, pairQr: buildPairQr(userId, aSdId, eph.pub, pair.ticket, secret) }
  if (flow === 'link') {
    return { ownFingerprint, link: { sdId: aSdId, aPub: b64u(eph.pub), s: b64u(secret), ...(v2 && { v: 2 }) } }
  }
  const { edPub, edSk } = keysOf(record)
  // The v2 offer takes the run's secret as an input, the older encoding doesn't. `v2` was fixed
  // from the own pin when the run was made.
  const offer = v2
    ? frameB64(encodeOfferV2(eph.pub, aSdId, userId, edPub, edSk, secret))
    : encodeOffer(eph.pub, aSdId, userId, edPub, edSk)
  return { ownFingerprint, offer, ...(toSdId && { toSdId }) }
}
