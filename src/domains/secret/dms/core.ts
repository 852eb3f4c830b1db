import { type Clock, pause, systemClock } from '../../../../shared/clock.ts'
import type { ClientFrame } from '../../../../shared/frames/index.ts'
import { patched } from '../../../ground/state/records.ts'
import type { Store } from '../../../ground/state/store.ts'
import type { SecretHost } from '../host.ts'
import type { SecretSyncController } from '../identity/controller.ts'
import { Replies } from '../identity/replies.ts'
import { Chains } from './chains.ts'
import { Backfill } from './history/backfill.ts'
import { Pages } from './history/pages.ts'
import { IdentityStep } from './identity-step.ts'
import { Ciphertexts } from './opening/ciphertexts.ts'
import { Opening } from './opening/opening.ts'
import { Edits } from './sending/edits.ts'
import { Forwarding } from './sending/forwarding.ts'
import { Outbox, type SecretOutboxStore } from './sending/outbox.ts'
import { Queue } from './sending/queue.ts'
import { Sends } from './sending/sends.ts'
import { sendBlockOf } from './standing.ts'
import type { SecretDmState, SecretRow } from './state.ts'
import { Threads } from './threads.ts'

export type DmHost = Pick<
  SecretHost,
  | 'messageContext'
  | 'signMessage'
  | 'openMessageKey'
  | 'hkContext'
  | 'openMessageHkKey'
  | 'noteSplitView'
  | 'restoreSeedContext'
  | 'seedContact'
  | 'seedEnd'
  | 'b2Alerts'
  | 'unansweredAdded'
>

export type DmIdentity = Pick<
  SecretSyncController,
  'state' | 'subscribe' | 'subscribeHks' | 'fetchContact' | 'syncOwn' | 'noteHeadAlert'
>

export interface SecretDmDeps {
  /** Returns whether the frame was written to an open socket. */
  send(frame: ClientFrame): boolean
  /** While it returns false, no answer of the server is worth waiting for. */
  isLive?(): boolean
  host: DmHost
  identity: DmIdentity
  /** Without it, unsent messages end with the page. */
  outbox?: SecretOutboxStore
  /** A new message of the peer. Its `body` is empty if it opened with a warning. */
  onIncoming?(peerId: string, row: SecretRow): void
  onReadElsewhere?(peerId: string, upToTs: number): void
  /** Awaited after each opened row, so that the page stays responsive. */
  yieldEvery?(): Promise<void>
  clock?: Clock
}

/** One signed-in connection. A step keeps the one it began on, and after each wait asks whether that is still `live`. */
export interface Generation {
  readonly userId: string
  seeded?: boolean
}

/** What the controller's steps share during one sign-in. A reset replaces it, and so forgets all that was opened. */
export class DmCore {
  readonly deps: SecretDmDeps
  readonly host: DmHost
  readonly identity: DmIdentity
  readonly clock: Clock
  readonly #store: Store<SecretDmState>
  /** Null before the sign-in and after it. */
  gen: Generation | null = null
  /** The server has secret messages switched on. */
  enabled = false

  readonly replies: Replies = new Replies(this)
  readonly threads: Threads = new Threads(this)
  readonly pages: Pages = new Pages(this)
  readonly chains: Chains = new Chains(this)
  readonly ciphertexts: Ciphertexts = new Ciphertexts(this)
  readonly opening: Opening = new Opening(this)
  readonly sends: Sends = new Sends(this)
  readonly queue: Queue = new Queue(this)
  readonly edits: Edits = new Edits(this)
  readonly outbox: Outbox = new Outbox(this)
  readonly forwarding: Forwarding = new Forwarding(this)
  readonly backfill: Backfill = new Backfill(this)
  readonly identityStep: IdentityStep = new IdentityStep(this)

  constructor(deps: SecretDmDeps, store: Store<SecretDmState>) {
    this.deps = deps
    this.host = deps.host
    this.identity = deps.identity
    this.clock = deps.clock ?? systemClock
    this.#store = store
  }

  get state(): SecretDmState {
    return this.#store.get()
  }

  /** The server takes secret frames on this connection. */
  get isReady(): boolean {
    return this.enabled && this.identity.state.claimed
  }

  /** Does nothing once the sign-in has ended: the store then belongs to the next one. */
  set(patch: Partial<SecretDmState>): void {
    if (this.gen) this.#store.set(patched(this.state, patch))
  }

  /** `sendBlock` depends on the switch, so its readers are told. */
  setEnabled(enabled: boolean): void {
    this.enabled = enabled
    this.#store.set({ ...this.state })
  }

  live(gen: Generation): boolean {
    return gen === this.gen
  }

  sendBlock(peerId: string) {
    return sendBlockOf(this.enabled, this.identity.state, peerId)
  }

  send(frame: ClientFrame): boolean {
    return this.deps.send(frame)
  }

  sleep(ms: number): Promise<void> {
    return pause(this.clock, ms)
  }

  /** Sends what waits and may go. Edits go first: each carries a forwarding choice, and must not undo a later one. */
  flush(): void {
    this.edits.flush()
    this.queue.flush()
  }

  /** As `flush`, after asking for what the waiting frames depend on: the device lists, and one's own newest choice. */
  resume(): void {
    if (!this.isReady) return
    for (const { peerId, allowsOut } of [...this.queue.due(), ...this.edits.due()]) {
      void this.chains.refresh(peerId)
      if (allowsOut) this.pages.catchUp(peerId)
    }
    this.flush()
  }

  end(): void {
    this.gen = null
    this.enabled = false
    this.replies.giveUpAll()
    this.threads.stopTypingTimers()
  }
}
