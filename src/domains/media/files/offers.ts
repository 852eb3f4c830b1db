/*
 * Hashes a file the user picks, offers it to a friend and remembers the sent offer until a
 * transfer view turns up that answers it. `sendFile` goes through the size checks and the hash to
 * `offer`, which adds to `pending`; `claim` takes the matching entry out and gives back the local
 * file. `fallBackToRelay` offers the same file again in relay mode, and that offer waits in the
 * same set. `reset` empties the set and ends the generation, so a hash still running then leads to
 * no offer.
 */
import { errorText } from '../../../../shared/errors.ts'
import type { TransferMode } from '../../../../shared/frames/index.ts'
import { MAX_P2P_FILE_BYTES } from '../../../../shared/limits.ts'
import { formatBytes } from '../../../../shared/media/labels.ts'
import { createGeneration } from '../sync/generation.ts'
import type { TransferView } from '../transfer-view.ts'
import { hashFileInMain } from '../transport/prepare.ts'
import { type FileContext, OFFLINE_TEXT, type SendLocal, UNREADABLE_TEXT } from './context.ts'
import type { TransferMap } from './transfer-map.ts'

interface PendingOffer {
  local: SendLocal
  toUserId: string
  mode: TransferMode
  /** None of these can be the answer, though one may be an earlier offer of the same file. */
  known: TransferMap
}

/** The files that were offered and have no transfer yet. The server's answer is recognised by hash, friend and mode. */
export function createOffers({ files, settings, disk }: FileContext) {
  const pending = new Set<PendingOffer>()
  const signIn = createGeneration()

  function offer(local: SendLocal, toUserId: string, mode: TransferMode): boolean {
    const { send, transfers } = files.get()
    const { file, sha256 } = local
    const mime = file.type || 'application/octet-stream'
    const wasSent = send({ type: 'file-offer', toUserId, name: file.name, size: file.size, mime, sha256, mode })
    // `known` is the map as it was before the send. Maps are replaced when they change, so it
    // keeps naming just the transfers that existed then.
    if (wasSent) pending.add({ local, toUserId, mode, known: transfers })
    else settings().toast(OFFLINE_TEXT, 'warn')
    return wasSent
  }

  async function sendFile(toUserId: string, file: File, { forceRelay = false } = {}) {
    const { toast, relayMaxBytes } = settings()
    // Zero needs its own check, since an empty file isn't larger than a limit of 0.
    if (forceRelay && (relayMaxBytes === 0 || file.size > relayMaxBytes)) {
      return toast('That file is too large to send via the server.', 'warn')
    }
    if (file.size > MAX_P2P_FILE_BYTES) {
      return toast(`That file is too large to send. The limit is ${formatBytes(MAX_P2P_FILE_BYTES)}.`, 'warn')
    }
    // Watched before the hash begins, so that a `reset` during the hashing is noticed.
    const hasEnded = signIn.watch()
    try {
      const sha256 = await hashFileInMain(file, disk())
      if (!hasEnded()) offer({ kind: 'send', file, sha256 }, toUserId, forceRelay ? 'relay' : 'p2p')
    } catch (error) {
      console.warn('[file] hashing failed:', errorText(error))
      toast(UNREADABLE_TEXT, 'error')
    }
  }

  /** Returns the file that this view is the answer to, once. */
  function claim(view: TransferView): SendLocal | undefined {
    if (view.direction !== 'outgoing' || view.phase !== 'offered') return undefined
    // A set keeps insertion order, so of two equal offers the older one is answered first.
    const answered = [...pending].find(
      ({ local, toUserId, mode, known }) =>
        local.sha256 === view.sha256 && toUserId === view.toUserId && mode === view.mode && !known.has(view.transferId),
    )
    if (answered) pending.delete(answered)
    return answered?.local
  }

  /** The friend is offline. */
  function fallBackToRelay({ transferId, toUserId }: TransferView, local: SendLocal) {
    const { toast, relayMaxBytes } = settings()
    const { updateTransfer } = files.get()
    if (relayMaxBytes === 0 || local.file.size > relayMaxBytes) {
      updateTransfer(transferId, { phase: 'failed', error: 'recipient offline · too large to send securely' })
      return toast('Recipient is offline and the file is too large to relay.', 'warn')
    }
    // False becomes undefined, so the failed transfer stays listed when the new offer couldn't be
    // sent; `transfersWith` hides it only when a relay offer took its place.
    const superseded = offer(local, toUserId, 'relay') || undefined
    updateTransfer(transferId, { phase: 'failed', error: 'recipient offline', superseded })
  }

  function reset() {
    signIn.next()
    pending.clear()
  }

  return { sendFile, claim, fallBackToRelay, reset }
}
