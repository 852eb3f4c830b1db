// What the gateway's frames do to the transfers.
import type { ServerFrame, ServerFrameOf, TransferRecord } from '../../../../shared/frames/index.ts'
import { isTerminalPhase, type TransferPhase } from '../transfer-view.ts'
import { mergeRecord, patchTransfer, pruneTransfers, recordToView, type TransferMap, withView } from './transfer-map.ts'

/** The frames whose facts no view shows. Each is another object for every attempt. */
interface TransferTransient {
  session?: ServerFrameOf<'file-session'>
  relayGrant?: ServerFrameOf<'file-relay-grant'>
  relayIn?: ServerFrameOf<'file-relay-in'>
  relayUrl?: ServerFrameOf<'file-relay-url'>
}

export interface FilesState {
  transfers: TransferMap
  transients: ReadonlyMap<string, TransferTransient>
}

export const NO_TRANSFERS: FilesState = { transfers: new Map(), transients: new Map() }

const CLOSED_PHASES = ['declined', 'cancelled', 'expired', 'failed'] as const

const closedReasonToPhase = (reason: string) => CLOSED_PHASES.find((phase) => phase === reason)

export const withTransfers = (state: FilesState, transfers: TransferMap): FilesState =>
  transfers === state.transfers ? state : { ...state, transfers }

const withTransient = ({ transients }: FilesState, transferId: string, facts: TransferTransient) =>
  new Map(transients).set(transferId, { ...transients.get(transferId), ...facts })

const withAttempt = (state: FilesState, transferId: string, phase: TransferPhase, facts: TransferTransient) => ({
  transfers: patchTransfer(state.transfers, transferId, { phase }, { allowRevive: true }),
  transients: withTransient(state, transferId, facts),
})

function withOffer(
  state: FilesState,
  frame: ServerFrameOf<'file-offer-in' | 'file-offer-out'>,
  self: string,
  ts: number,
) {
  const { type: _, ...offer } = frame
  const record: TransferRecord = { fromUserId: self, toUserId: self, ...offer, state: 'offered', ts }
  return withTransfers(state, withView(state.transfers, recordToView(record, self)))
}

/** The server repeats this frame after every reconnect. A failed download can then be saved again. */
function withRelayIn(state: FilesState, relayIn: ServerFrameOf<'file-relay-in'>, self: string, now: number) {
  const { type: _type, keyEnvelope: _key, ...file } = relayIn
  const transients = withTransient(state, file.transferId, { relayIn })
  const old = state.transfers.get(file.transferId)
  const isDownloadingHere = old?.phase === 'downloading' && transients.get(file.transferId)?.relayUrl
  const isOver = old && isTerminalPhase(old.phase) && old.phase !== 'failed'
  if (isDownloadingHere || isOver) return { ...state, transients }
  const record: TransferRecord = { ...file, toUserId: self, mode: 'relay', state: 'ready', ts: old?.ts ?? now }
  return { transfers: withView(state.transfers, recordToView(record, self)), transients }
}

function withFriends(state: FilesState, { friends }: ServerFrameOf<'friend-list'>): FilesState {
  const transfers = pruneTransfers(state.transfers, new Set(friends.map(({ userId }) => userId)))
  if (transfers === state.transfers) return state
  const wasRemoved = (transferId: string) => state.transfers.has(transferId) && !transfers.has(transferId)
  return { transfers, transients: new Map([...state.transients].filter(([transferId]) => !wasRemoved(transferId))) }
}

export function applyFileFrame(state: FilesState, frame: ServerFrame, selfId: string | null, now: number): FilesState {
  const { transfers } = state
  switch (frame.type) {
    case 'file-offer-in':
    case 'file-offer-out':
      return withOffer(state, frame, selfId ?? '', now)
    case 'file-session':
      return withAttempt(state, frame.transferId, 'connecting', { session: frame })
    case 'file-relay-grant':
      return withAttempt(state, frame.transferId, 'uploading', { relayGrant: frame })
    case 'file-relay-url':
      return withAttempt(state, frame.transferId, 'downloading', { relayUrl: frame })
    case 'file-relay-in':
      return withRelayIn(state, frame, selfId ?? '', now)
    case 'file-closed': {
      const { transferId, reason } = frame
      const patch = { phase: closedReasonToPhase(reason), closedReason: reason, resumable: reason === 'failed' }
      return withTransfers(state, patchTransfer(transfers, transferId, patch))
    }
    case 'file-delivered':
      return withTransfers(state, patchTransfer(transfers, frame.transferId, { phase: 'delivered', progress: 1 }))
    case 'file-event':
      return withTransfers(state, mergeRecord(transfers, frame.record, selfId))
    case 'dm-history': {
      const merge = (merged: TransferMap, record: TransferRecord) => mergeRecord(merged, record, selfId)
      return withTransfers(state, frame.fileTransfers?.reduce(merge, transfers) ?? transfers)
    }
    case 'friend-list':
      return withFriends(state, frame)
    default:
      return state
  }
}
