/*
 * Bundles what the code that moves a transfer's bytes needs for one try: sending frames, renewing
 * relay access, showing progress, and keeping or discarding the file. View changes go through
 * `update`, which the abort signal silences.
 */
import { progressGate } from '../progress-gate.ts'
import type { TransferView } from '../transfer-view.ts'
import { tidily } from '../transport/store.ts'
import type { FileContext } from './context.ts'
import type { TransferPatch } from './transfer-map.ts'

const PROGRESS_EMIT_MIN_MS = 200

export type Attempt = ReturnType<typeof createAttempt>

/** One try at moving a transfer's bytes. After `signal` has aborted, it changes the view no more. */
export function createAttempt(context: FileContext, view: TransferView, signal: AbortSignal) {
  const { transferId } = view
  const { send, updateTransfer, renewRelayUrl, renewRelayGrant } = context.files.get()
  const passes = progressGate(context.clock, PROGRESS_EMIT_MIN_MS)
  const update = (patch: TransferPatch) => void (signal.aborted || updateTransfer(transferId, patch))

  return {
    ...{ context, view, signal, send, update },
    renewUrl: () => renewRelayUrl(transferId),
    renewGrant: (cipherSize: number) => renewRelayGrant(transferId, cipherSize),
    onProgress(done: number, total: number) {
      // An unknown or zero total shows as 0, and 300 of 200 bytes shows as 1.
      const progress = total > 0 ? Math.min(1, done / total) : 0
      if (passes(progress)) update({ progress })
    },
    async commit(saveId: string) {
      // The id joins `held` after the file is finalized, since the engine takes it as proof that
      // this device has the whole file.
      await context.disk().writeFinalize(saveId, transferId)
      context.held.update((held) => new Set(held).add(transferId))
    },
    discard: (saveId: string) => tidily(context.disk().writeAbort(saveId, true)),
  }
}
