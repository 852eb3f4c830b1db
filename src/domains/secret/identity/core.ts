import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { ClientFrame } from '../../../../shared/frames/index.ts'
import type { SecretPlatform } from '../../../../shared/secret/platform.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { SecretHost, SecretHttpPost } from '../host.ts'
import { AddedDevices } from './added-devices.ts'
import { Alerts } from './alerts.ts'
import { Contacts } from './contacts.ts'
import { OwnChain } from './own-chain.ts'
import { Replies } from './replies.ts'
import type { RestoreOutcome } from './restore.ts'
import { Ring } from './ring.ts'
import { Runs } from './runs/runs.ts'
import { EMPTY_STATE, type SecretNoticeEntry, type SecretSyncState } from './state.ts'
import { WaitingHints } from './waiting-hints.ts'
import { Writes } from './writes.ts'

const NOTICES_KEPT = 20

export interface SecretDevice {
  label: string
  platform: SecretPlatform
}

export interface SecretSyncDeps {
  send(frame: ClientFrame): unknown
  host: SecretHost
  device(): SecretDevice
  httpPost: SecretHttpPost
  clock?: Clock
}

/** One signed-in connection. A step keeps the one it began on, and after each wait asks whether that is still `live`. */
export interface Generation {
  readonly userId: string
  readonly sessionId: string | null
  nonce: string | null
  silentTried?: boolean
  sealsAsked?: boolean
  upgradeTried?: boolean
  /** The accounts for which a page of a chain was asked and never came. */
  readonly overdue: Set<string>
}

export interface Session {
  gen: Generation
  userId: string
  sessionId: string
  nonce: string
}

const errorText = (error: unknown) => (error instanceof Error ? error.message : 'secret-chats vault unavailable')

/** What the controller's steps share: the state, the connection, and the subjects that remember something. */
export class SyncCore {
  readonly deps: SecretSyncDeps
  readonly host: SecretHost
  readonly clock: Clock
  readonly store = createStore(EMPTY_STATE)
  readonly hkListeners = new Set<() => void>()
  /** Null while nobody is signed in. */
  gen: Generation | null = null
  /** The restore that is under way. */
  restoring: Promise<RestoreOutcome> | null = null

  readonly replies: Replies = new Replies(this)
  readonly writes: Writes = new Writes(this)
  readonly own: OwnChain = new OwnChain(this)
  readonly contacts: Contacts = new Contacts(this)
  readonly alerts: Alerts = new Alerts(this)
  readonly runs: Runs = new Runs(this)
  readonly ring: Ring = new Ring(this)
  readonly hints: WaitingHints = new WaitingHints(this)
  readonly added: AddedDevices = new AddedDevices(this)

  constructor(deps: SecretSyncDeps) {
    this.deps = deps
    this.host = deps.host
    this.clock = deps.clock ?? systemClock
  }

  get state(): SecretSyncState {
    return this.store.get()
  }

  set(patch: Partial<SecretSyncState>): void {
    this.store.set({ ...this.state, ...patch })
  }

  notice(entry: SecretNoticeEntry): void {
    this.set({ notices: [entry, ...this.state.notices].slice(0, NOTICES_KEPT) })
  }

  live(gen: Generation | null): boolean {
    return gen === this.gen
  }

  need(): Session {
    const { gen } = this
    if (!gen?.sessionId || !gen.nonce || !this.state.enabled) throw new Error('secret chats unavailable')
    return { gen, userId: gen.userId, sessionId: gen.sessionId, nonce: gen.nonce }
  }

  hostFailed(gen: Generation, error: unknown): void {
    if (this.live(gen)) this.set({ hostError: errorText(error) })
  }

  /** Starts a step that nobody waits for. Its failure becomes the host error. */
  start(gen: Generation, step: Promise<unknown>): void {
    step.catch((error) => this.hostFailed(gen, error))
  }

  /** Runs `run` after `ms`, unless the connection has changed by then. */
  later(gen: Generation, ms: number, run: () => void): () => void {
    return this.clock.after(ms, () => this.live(gen) && run())
  }

  /** Reads the vault's report, into the state too while the connection lives. */
  async readReport(gen: Generation) {
    const vault = await this.host.state(gen.userId)
    if (this.live(gen)) this.set({ vault })
    return vault
  }

  send(frame: ClientFrame): void {
    this.deps.send(frame)
  }

  requestStatus(): void {
    if (this.state.enabled) this.send({ type: 'secret-status-req' })
  }

  hksGrew(): void {
    for (const listener of [...this.hkListeners]) listener()
  }
}
