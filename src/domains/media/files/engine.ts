// Does this device's part in each transfer. It follows the views: their phase says what is to run.
import { errorText } from '../../../../shared/errors.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../../../shared/media/layout.ts'
import { createGeneration } from '../sync/generation.ts'
import { isActivePhase, type TransferPhase, type TransferView, transferTone } from '../transfer-view.ts'
import { tidily } from '../transport/store.ts'
import { type Attempt, createAttempt } from './attempt.ts'
import { type FileContext, OFFLINE_TEXT, type TransferLocal } from './context.ts'
import { createOffers } from './offers.ts'
import { type MakeChannel, realChannel, runPeerTransfer } from './peer-transfer.ts'
import { downloadFromRelay, uploadToRelay } from './relay.ts'

/**
 * The waits after the first four failed downloads; a fifth failure in the same participation gets
 * no automatic retry.
 */
const DOWNLOAD_PAUSES_MS = [5_000, 30_000, 180_000, 900_000]

interface Participation {
  local: TransferLocal
  running?: AbortController
  /** The server's frame that started the last attempt. Each starts one at most. */
  startedBy?: object
  /**
   * The view can still show the offline close on later passes, so this keeps the fallback to a
   * single time.
   */
  fellBack?: boolean
  failures: number
  cancelRetry?(): void
}

/**
 * Each change of the files state leads to a pass over the views. A pass ties new views to offers
 * made here, leaves cancelled or vanished transfers, and starts or stops attempts by phase.
 * Receivers join through `acceptIncoming` or `saveRelay`, since they need a chosen place first.
 */
export class FileEngine {
  readonly #context: FileContext
  readonly #makeChannel: MakeChannel
  readonly #offers: ReturnType<typeof createOffers>
  readonly #signIn = createGeneration()
  readonly #parts = new Map<string, Participation>()
  #passesDue = 0

  constructor(context: FileContext, makeChannel = realChannel) {
    this.#context = context
    this.#makeChannel = makeChannel
    this.#offers = createOffers(context)
    context.files.subscribe(() => this.#followViews())
  }

  sendFile(toUserId: string, file: File, options?: { forceRelay?: boolean }): Promise<void> {
    return this.#offers.sendFile(toUserId, file, options)
  }

  async acceptIncoming(transferId: string): Promise<void> {
    if (await this.#chooseTarget(transferId, 'offered')) this.#files.send({ type: 'file-accept', transferId })
  }

  async saveRelay(transferId: string): Promise<void> {
    if (!(await this.#chooseTarget(transferId, 'ready'))) return
    // Without a connection no address will come, so the chosen place is given up again.
    if (this.#files.send({ type: 'file-relay-fetch', transferId })) return
    void this.#leave(transferId)
    this.#context.settings().toast(OFFLINE_TEXT, 'warn')
  }

  cancel(transferId: string): void {
    this.#files.send({ type: 'file-cancel', transferId })
    // The view changes without waiting for the server, and the pass that follows leaves the
    // transfer.
    this.#files.updateTransfer(transferId, { phase: 'cancelled' })
  }

  reset(): void {
    this.#signIn.next()
    this.#offers.reset()
    // The keys are copied first because `#leave` deletes from the map.
    for (const transferId of [...this.#parts.keys()]) void this.#leave(transferId)
  }

  get #files() {
    return this.#context.files.get()
  }

  /** Returns whether the person chose a place while the transfer stayed in this phase. */
  async #chooseTarget(transferId: string, phase: TransferPhase): Promise<boolean> {
    const view = this.#files.transfers.get(transferId)
    if (view?.direction !== 'incoming') return false
    // Taken before the dialog opens, which can stay open across a sign-out or a change of phase.
    // In either case the grant is discarded below.
    const hasEnded = this.#signIn.watch()
    try {
      const grant = await this.#context.disk().chooseSave(view.name)
      if (!grant) return false
      const isStillWanted = !hasEnded() && this.#files.transfers.get(transferId)?.phase === phase
      if (isStillWanted) this.#join(transferId, { kind: 'receive', saveId: grant.id })
      else await this.#closeWriter(grant.id, true)
      return isStillWanted
    } catch (error) {
      console.warn('[file] choosing where to save failed:', errorText(error))
      this.#context.settings().toast('Couldn’t open the save dialog.', 'error')
      return false
    }
  }

  #closeWriter(saveId: string, discard: boolean) {
    return tidily(this.#context.disk().writeAbort(saveId, discard))
  }

  #join(transferId: string, local: TransferLocal) {
    // The last frame is carried over, so an address already used by an earlier participation can't
    // start an attempt in the new one; that takes a new frame from the server.
    const startedBy = this.#parts.get(transferId)?.startedBy
    // Runs without a pause up to the closing of the writer, so the old part is out of the map
    // before the new one is set.
    void this.#leave(transferId)
    this.#parts.set(transferId, { local, startedBy, failures: 0 })
    this.#context.participants.set(new Set(this.#parts.keys()))
  }

  /** What a receiver has written goes too: only this participation could have continued it. */
  async #leave(transferId: string) {
    const part = this.#parts.get(transferId)
    if (!part) return
    this.#parts.delete(transferId)
    part.cancelRetry?.()
    // Aborts the attempt before the written data is discarded below, so that it doesn't go on as
    // the file is removed.
    this.#stop(part)
    this.#context.participants.set(new Set(this.#parts.keys()))
    if (part.local.kind === 'receive') await this.#closeWriter(part.local.saveId, true)
  }

  /** What a receiver has written stays for the next attempt. */
  #stop(part: Participation) {
    if (!part.running) return
    part.running.abort()
    part.running = undefined
    if (part.local.kind === 'receive') void this.#closeWriter(part.local.saveId, false)
  }

  /** A step may change a view. The pass then runs again afterwards, not inside itself. */
  #followViews() {
    // If a step changes a view during the first pass, the nested call raises the counter from 1 to
    // 2 and returns. The loop lowers it to 1 and passes once more, so the change isn't missed.
    if (this.#passesDue++ > 0) return
    try {
      for (; this.#passesDue > 0; this.#passesDue--) this.#pass()
    } finally {
      // After an error a counter left above 0 would turn away every later call.
      this.#passesDue = 0
    }
  }

  #pass() {
    // New views are tied first, so that the loop below already advances them in the same pass.
    for (const view of this.#files.transfers.values()) if (!this.#parts.has(view.transferId)) this.#tie(view)
    for (const [transferId, part] of this.#parts) {
      const view = this.#files.transfers.get(transferId)
      const isCancelled = view?.phase === 'cancelled' || view?.closedReason === 'cancelled'
      if (!view || isCancelled) void this.#leave(transferId)
      else this.#advance(view, part)
    }
  }

  #tie(view: TransferView) {
    const { transferId, mode } = view
    const local = this.#offers.claim(view)
    if (!local) return
    this.#join(transferId, local)
    const cipherSize = ciphertextTotalSize(local.file.size, DEFAULT_CHUNK_SIZE)
    // The relay is asked for the size after encryption, not the file's own size.
    if (mode === 'relay') this.#files.send({ type: 'file-relay-request', transferId, cipherSize })
  }

  #advance(view: TransferView, part: Participation) {
    const { local } = part
    const { session, relayGrant, relayIn, relayUrl } = this.#files.transients.get(view.transferId) ?? {}
    // A failed transfer stops here but keeps its part, so a receiver's written data is there for
    // the next attempt.
    if (!isActivePhase(view.phase)) this.#stop(part)
    const isSaved = local.kind === 'receive' && transferTone(view.phase) === 'success'
    // Another device was faster. A file that is whole here already still gets to its place.
    if (isSaved && !this.#context.held.get().has(view.transferId)) return void this.#leave(view.transferId)

    if (local.kind === 'send' && view.mode === 'p2p' && view.closedReason === 'offline' && !part.fellBack) {
      part.fellBack = true
      this.#offers.fallBackToRelay(view, local)
    } else if (view.phase === 'connecting' && session) {
      // Unlike the relay branches this one doesn't check `running`: a new session replaces the
      // attempt under way.
      this.#start(view, part, session, (attempt) => runPeerTransfer(attempt, local, session.roomId, this.#makeChannel))
    } else if (view.phase === 'uploading' && local.kind === 'send' && relayGrant && !part.running) {
      // A grant renewed during an attempt is a new frame object. The check of `running` keeps it
      // from restarting that attempt, here and for the download address below.
      this.#start(view, part, relayGrant, (attempt) => uploadToRelay(attempt, local.file, relayGrant))
    } else if (view.phase === 'downloading' && local.kind === 'receive' && relayUrl && !part.running) {
      const tryLater = () => this.#fetchLater(view.transferId, part)
      this.#start(view, part, relayUrl, (attempt) =>
        downloadFromRelay(attempt, local.saveId, relayUrl.url, relayIn, tryLater),
      )
    }
  }

  /** The server's answer revives the failed transfer. */
  #fetchLater(transferId: string, part: Participation) {
    const pauseMs = DOWNLOAD_PAUSES_MS[part.failures++]
    if (pauseMs === undefined) return
    part.cancelRetry = this.#context.clock.after(pauseMs, () => {
      // The phase is read again after the pause, since the transfer may have been revived or
      // cancelled meanwhile.
      const hasFailed = this.#files.transfers.get(transferId)?.phase === 'failed'
      if (hasFailed) this.#files.send({ type: 'file-relay-fetch', transferId })
    })
  }

  #start(view: TransferView, part: Participation, frame: object, run: (attempt: Attempt) => unknown) {
    // Passes come with every change of state, so the same frame is seen many times; comparing by
    // identity lets it start one attempt.
    if (part.startedBy === frame) return
    this.#stop(part)
    // Frame and controller are stored before `run`, so that a pass caused by the attempt's own
    // updates finds it already running.
    part.startedBy = frame
    part.running = new AbortController()
    run(createAttempt(this.#context, view, part.running.signal))
  }
}
