// The vault as the controllers see it. They also serve hosts other than the desktop: a phone scans codes and draws its own.
import type { Bridge } from '../../../bridge/api.ts'
import type { HttpResult } from '../../../bridge/records.ts'
import type { Fingerprint, LinkMaterial, RestoreBegun } from '../../../bridge/secret-records.ts'
import type { RosterPin } from '../../../shared/secret/pins/types.ts'
import type { SecretPlatform } from '../../../shared/secret/platform.ts'

type Vault = Bridge['secret']

/** Status 0 means that no answer came. */
export type SecretHttpPost = (path: string, body: object) => Promise<HttpResult>

export type ApproveByCode = { kind: 'code'; code: string } | { kind: 'qr'; raw: string }

/** `main`: the person types the code into a window of the main process. */
export type RestoreInput = { main: true } | { code: string } | { qr: string }

export type ScanResult = 'verified' | 'declined' | 'mismatch'

export interface DrawnRecoveryKey {
  code: string
  qr: string
}

interface ApprovalBegun {
  ownFingerprint: Fingerprint
  offer?: string
  toSdId?: string
  link?: LinkMaterial
  pairQr?: string
}

interface ScannedHello {
  hello: string
  toSdId: string
  fingerprint: Fingerprint
}

type AsDevice = [label: string, platform: SecretPlatform]

/** The verbs that are more than one call of the bridge, or that a desktop doesn't have. */
interface HostVerbs {
  approveBegin(
    userId: string,
    how: ApproveByCode | { kind: 'link' } | { kind: 'pair'; ticket: string },
  ): Promise<ApprovalBegun>
  joinFromLink(userId: string, link: LinkMaterial, ...device: AsDevice): Promise<ScannedHello>
  joinFromPair?(userId: string, raw: string, ...device: AsDevice): Promise<(ScannedHello & { ticket: string }) | null>
  verifyByScan?(userId: string, contactId: string, raw: string): Promise<{ result: ScanResult; pin: RosterPin | null }>
  recoveryBegin?(userId: string): Promise<{ shown: true } | DrawnRecoveryKey | null>
  recoveryCopy?(userId: string): Promise<boolean>
  restoreBegin?(
    userId: string,
    input: RestoreInput,
    ...device: AsDevice
  ): Promise<RestoreBegun | { ok: false; reason: 'chars' | 'length' | 'checksum' }>
}

/** A host that lacks one of these goes without the step that needs it. */
type OptionalVerb =
  | 'bind'
  | 'heldNext'
  | 'publishRefused'
  | 'unansweredAdded'
  | 'ackAdded'
  | 'safetyQr'
  | 'joinShow'
  | 'upgradeV2'
  | 'lostOrStolen'
  | 'answerKeysChanged'
  | 'b2Alerts'
  | 'ackB2Alert'
  | 'noteHeadAlert'
  | 'nudge'
  | 'dismissNudge'
  | 'openKeySeals'
  | 'ringStep'
  | 'resealFor'
  | `recovery${'Save' | 'Saved' | 'End' | 'Remove'}`
  | `restore${'Blob' | 'Page' | 'RingStep' | 'Publish' | 'Refused' | 'End'}`

type NoVerb = 'onQrClosed' | 'httpPost' | 'accounts' | 'protect' | 'approvePair' | 'restoreFromWindow'

export type SecretHost = Omit<Vault, keyof HostVerbs | OptionalVerb | NoVerb> &
  Partial<Pick<Vault, OptionalVerb>> &
  HostVerbs
