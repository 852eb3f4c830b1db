import type { Fingerprint, LinkMaterial } from '../../../../../bridge/secret-records.ts'
import type { SecretPlatform } from '../../../../../shared/secret/platform.ts'

type NewcomerPhase = 'showing' | 'answered' | 'listing' | 'approved' | 'failed'

type ApproverPhase =
  | 'waiting'
  | 'waiting-session'
  | 'asking'
  | 'sending'
  | 'publishing'
  | 'done'
  | 'declined'
  | 'compromised'
  | 'refused'
  | 'failed'

/** One device hands the account's keys to another. This is what the screen shows of it. */
export interface SecretRun {
  role: 'newcomer' | 'approver'
  phase: NewcomerPhase | ApproverPhase
  expiresAt?: number
  /** Only where the page itself shows the newcomer's code. */
  code?: string
  qr?: string
  /** The newcomer's device numbers. */
  fingerprint?: Fingerprint
  /** The approver's numbers, on the approver. */
  ownFingerprint?: Fingerprint
  /** The approver's numbers, on the newcomer. */
  approverFingerprint?: Fingerprint
  /** The main process shows the newcomer's QR. */
  mainDrawn?: boolean
  offered?: boolean
  /** The newcomer's, on the approver. */
  label?: string
  platform?: SecretPlatform
  /** Goes into the sign-in QR. */
  link?: LinkMaterial
  pair?: boolean
  pairQr?: string
  redeemed?: boolean
  /** Another session tried the pair ticket after the key was sent. */
  conflict?: boolean
  reason?: string
}

const LIVE_PHASES: ReadonlySet<SecretRun['phase']> = new Set([
  'showing',
  'answered',
  'waiting',
  'waiting-session',
  'asking',
  'sending',
  'publishing',
])

export const runLive = (run: SecretRun | null): boolean => run !== null && LIVE_PHASES.has(run.phase)

/** Once the list of devices is signed, the new device is on its way there, whatever the person presses. */
export const canCancelRun = (run: SecretRun | null): boolean => runLive(run) && run?.phase !== 'publishing'
