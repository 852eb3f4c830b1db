// What both devices must agree on, bit for bit. In the names, `a` is the approver and `n` the newcomer.

import { concat, fromB64, lp, u8 } from '../bytes.ts'
import { isSecretLabel } from '../device-label.ts'
import { isSecretUserId } from '../ids.ts'
import { isAcceptableSigningPub, isCanonicalX25519Pub, sdIdOf } from '../keys.ts'
import { LABEL_TRANSCRIPT, LABEL_TRANSCRIPT_V2 } from '../labels.ts'
import {
  SECRET_APPROVAL_SECRET_BYTES,
  SECRET_LINK_SECRET_BYTES,
  SECRET_PAIR_SECRET_BYTES,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import { platformCode, type SecretPlatform } from '../platform.ts'
import { isPairTicket } from './codes.ts'
import { demand } from './frame.ts'

/** No run starts "sas"; its code is only accepted. */
export type ProvisionFlow = 'code' | 'link' | 'sas' | 'pair'
export type ByFlow = Partial<Record<ProvisionFlow, number>>

const FLOW_CODE: ByFlow = { code: 1, link: 2 }
const FLOW_V2: ByFlow = { ...FLOW_CODE, sas: 3, pair: 4 }
export const SECRET_LEN: ByFlow = { code: SECRET_APPROVAL_SECRET_BYTES, link: SECRET_LINK_SECRET_BYTES }
export const SECRET_LEN_V2: ByFlow = { ...SECRET_LEN, sas: SECRET_LINK_SECRET_BYTES, pair: SECRET_PAIR_SECRET_BYTES }

/** What the newcomer says of itself. `nPub` is its key for this run; the other two go into the roster. */
export interface Newcomer {
  nPub: Uint8Array
  nXPub: Uint8Array
  nEdPub: Uint8Array
  label: string
  platform: SecretPlatform
}

interface TranscriptInput extends Newcomer {
  flow: ProvisionFlow
  userId: string
  aSdId: string
  /** The approver's key for this run. */
  aPub: Uint8Array
}

export interface Ticketed {
  /** Empty in every flow but "pair". */
  ticket: string
}

function checkedFlowCode(input: TranscriptInput, codes: ByFlow): number {
  demand(isSecretUserId(input.userId), 'userId')
  demand(isSecretLabel(input.label), 'label')
  demand([input.aPub, input.nPub, input.nXPub].every(isCanonicalX25519Pub), 'X25519 key')
  demand(isAcceptableSigningPub(input.nEdPub), 'Ed25519 key')
  const code = codes[input.flow]
  demand(typeof code === 'number', 'flow')
  return code
}

const fields = (flowCode: number, { userId, aSdId, aPub, nPub, nXPub, nEdPub, label, platform }: TranscriptInput) =>
  concat(
    u8(flowCode),
    lp(userId),
    fromB64(aSdId, SECRET_SDID_BYTES, 'aSdId'),
    fromB64(sdIdOf(nEdPub), SECRET_SDID_BYTES, 'nSdId'),
    aPub,
    nPub,
    nXPub,
    nEdPub,
    lp(label),
    u8(platformCode(platform)),
  )

export const provisionTranscript = (input: TranscriptInput): Uint8Array =>
  concat(lp(LABEL_TRANSCRIPT), fields(checkedFlowCode(input, FLOW_CODE), input))

export function provisionTranscriptV2(input: TranscriptInput & Ticketed): Uint8Array {
  const flowCode = checkedFlowCode(input, FLOW_V2)
  demand(input.flow === 'pair' ? isPairTicket(input.ticket) : input.ticket === '', 'ticket')
  return concat(lp(LABEL_TRANSCRIPT_V2), fields(flowCode, input), lp(input.ticket))
}
