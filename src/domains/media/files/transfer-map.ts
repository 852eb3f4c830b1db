// The views of all transfers. Every change returns the same map when it changes nothing.
import type { TransferRecord } from '../../../../shared/frames/index.ts'
import { isActivePhase, isTerminalPhase, type TransferView, transferTone } from '../transfer-view.ts'

export type TransferMap = ReadonlyMap<string, TransferView>
export type TransferPatch = Partial<Omit<TransferView, 'transferId'>>

export function recordToView({ state, ...facts }: TransferRecord, selfId: string | null): TransferView {
  const isOwn = facts.fromUserId === selfId
  return {
    ...facts,
    direction: isOwn ? 'outgoing' : 'incoming',
    otherUserId: isOwn ? facts.toUserId : facts.fromUserId,
    phase: state,
    progress: transferTone(state) === 'success' ? 1 : 0,
  }
}

const viewsEqual = (a: Record<string, unknown>, b: Record<string, unknown>) =>
  Object.keys({ ...a, ...b }).every((field) => a[field] === b[field])

export function withView(transfers: TransferMap, view: TransferView): TransferMap {
  const old = transfers.get(view.transferId)
  return old && viewsEqual({ ...old }, { ...view }) ? transfers : new Map(transfers).set(view.transferId, view)
}

/** A record that lags behind never pulls an active or finished transfer back. */
export function mergeRecord(transfers: TransferMap, record: TransferRecord, selfId: string | null): TransferMap {
  const told = recordToView(record, selfId)
  const old = transfers.get(record.transferId)
  if (!old) return withView(transfers, told)
  const isAhead = !isTerminalPhase(told.phase) && (isActivePhase(old.phase) || isTerminalPhase(old.phase))
  const phase = isAhead ? old.phase : told.phase
  const progress = isTerminalPhase(phase) && phase !== 'failed' ? 1 : old.progress
  return withView(transfers, { ...old, ...told, sha256: old.sha256 ?? told.sha256, phase, progress })
}

/** A finished transfer can only take another finished phase. `allowRevive` lets a failed one begin again. */
export function patchTransfer(
  transfers: TransferMap,
  transferId: string,
  patch: TransferPatch,
  { allowRevive = false } = {},
): TransferMap {
  const old = transfers.get(transferId)
  if (!old) return transfers
  const { phase = old.phase, progress = old.progress } = patch
  const mayMove =
    !isTerminalPhase(old.phase) || (patch.phase && (isTerminalPhase(phase) || (allowRevive && old.phase === 'failed')))
  const standing = mayMove ? { phase, progress } : { phase: old.phase, progress: old.progress }
  return withView(transfers, { ...old, ...patch, ...standing })
}

export function pruneTransfers(transfers: TransferMap, friendIds: ReadonlySet<string>): TransferMap {
  const kept = [...transfers].filter(([, view]) => friendIds.has(view.otherUserId))
  return kept.length === transfers.size ? transfers : new Map(kept)
}

/** Oldest first, without those that a later offer of the same file replaced. */
export const transfersWith = (transfers: TransferMap, userId: string): TransferView[] =>
  [...transfers.values()].filter((view) => view.otherUserId === userId && !view.superseded).sort((a, b) => a.ts - b.ts)
