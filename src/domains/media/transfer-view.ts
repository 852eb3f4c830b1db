// How a file that goes from one person to another reads, and what can be done with it.

type TransferTone = 'offer' | 'ready' | 'progress' | 'success' | 'danger' | 'muted'

/**
 * The tones steer more than colour: `progress` makes a phase active and `success` makes an
 * incoming file count as received. Changing one therefore also changes which actions
 * `transferActions` offers.
 */
const PHASES = {
  offered: { tone: 'offer', incoming: 'Wants to send you a file', outgoing: 'Waiting to be accepted…' },
  accepted: { tone: 'progress', incoming: 'Accepted — connecting…', outgoing: 'Accepted — connecting…' },
  connecting: { tone: 'progress', incoming: 'Connecting…', outgoing: 'Connecting…' },
  transferring: { tone: 'progress', incoming: 'Receiving…', outgoing: 'Sending…' },
  uploading: { tone: 'progress', incoming: 'Uploading…', outgoing: 'Uploading…' },
  downloading: { tone: 'progress', incoming: 'Downloading…', outgoing: 'Downloading…' },
  ready: { tone: 'ready', incoming: 'Ready to download', outgoing: 'Waiting for them to download…' },
  completed: { tone: 'success', incoming: 'Downloaded', outgoing: 'Sent' },
  delivered: { tone: 'success', incoming: 'Downloaded', outgoing: 'Delivered' },
  declined: { tone: 'muted', incoming: 'You declined', outgoing: 'Declined' },
  cancelled: { tone: 'muted', incoming: 'Cancelled', outgoing: 'Cancelled' },
  expired: { tone: 'muted', incoming: 'Expired', outgoing: 'Expired' },
  failed: { tone: 'danger', incoming: 'Failed', outgoing: 'Failed' },
} as const satisfies Record<string, { tone: TransferTone; incoming: string; outgoing: string }>

/**
 * Replaces the labels of `offered` in relay mode, where the recipient cannot accept yet.
 */
const RELAYED_OFFER = { incoming: 'Incoming file…', outgoing: 'Preparing upload…' }

/**
 * Taken from the table, so a phase cannot exist without a tone and both labels.
 */
export type TransferPhase = keyof typeof PHASES
type Direction = 'incoming' | 'outgoing'
type Mode = 'p2p' | 'relay'

export interface TransferView {
  transferId: string
  direction: Direction
  fromUserId: string
  toUserId: string
  otherUserId: string
  name: string
  size: number
  mime: string
  mode: Mode
  /** Not every server keeps it. */
  sha256?: string
  phase: TransferPhase
  /** From 0 to 1. */
  progress: number
  error?: string
  closedReason?: string
  /** A later attempt may go on from what this side holds. */
  resumable?: boolean
  /** The same file was offered again, through the relay. */
  superseded?: true
  ts: number
}

interface TransferDevice {
  /** This machine reads the file, or has chosen where to save it. */
  running: boolean
  holdsFile: boolean
}

/**
 * An action that does not apply may be missing or false, so both have to be read as no.
 */
export type TransferActions = Partial<Record<'accept' | 'decline' | 'save' | 'cancel' | 'reveal' | 'progress', boolean>>

export const desktopTransferDevice = (
  transferId: string,
  participants: ReadonlySet<string>,
  held: ReadonlySet<string>,
): TransferDevice => ({ running: participants.has(transferId), holdsFile: held.has(transferId) })

export const transferTone = (phase: TransferPhase): TransferTone => PHASES[phase].tone

/**
 * True for `accepted`, `connecting`, `transferring`, `uploading` and `downloading`.
 */
export const isActivePhase = (phase: TransferPhase): boolean => transferTone(phase) === 'progress'

/**
 * Defined by exclusion: a phase added to the table counts as ended unless its tone is `progress`
 * or it is named here.
 */
export const isTerminalPhase = (phase: TransferPhase): boolean =>
  !isActivePhase(phase) && phase !== 'offered' && phase !== 'ready'

export const transferStatusLabel = (phase: TransferPhase, direction: Direction, mode: Mode): string =>
  (phase === 'offered' && mode === 'relay' ? RELAYED_OFFER : PHASES[phase])[direction]

const isReceived = (phase: TransferPhase, direction: Direction) =>
  direction === 'incoming' && transferTone(phase) === 'success'

/**
 * Null when the file was sent, has not fully arrived, or is not held on this device.
 */
export const holderStatusLabel = (phase: TransferPhase, direction: Direction, device: TransferDevice) =>
  isReceived(phase, direction) && device.holdsFile ? 'Saved on this device' : null

/**
 * The order of the cases matters. An incoming offer, a file ready to download and a received file
 * are decided first, whether or not this device is running the transfer. What remains gets actions
 * only on the device that runs it, so another device of the same person gets an empty object.
 */
export function transferActions(
  phase: TransferPhase,
  direction: Direction,
  mode: Mode,
  device: TransferDevice,
): TransferActions {
  // An offer through the relay can only be declined at this stage; saving becomes possible with
  // `ready`.
  if (direction === 'incoming' && phase === 'offered') return { accept: mode === 'p2p', decline: true }
  if (direction === 'incoming' && phase === 'ready') return { save: true, decline: true }
  // A received file that this device does not hold gives `reveal: false`, not an empty object.
  if (isReceived(phase, direction)) return { reveal: device.holdsFile }
  // On a running device an outgoing `transferring` gives cancel and progress, an outgoing `ready`
  // gives cancel alone, and `failed` gives false for both.
  return device.running ? { cancel: !isTerminalPhase(phase), progress: isActivePhase(phase) } : {}
}
