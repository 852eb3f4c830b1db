/*
 * Runs the session on one client: it says hello on each opened socket, then passes incoming frames
 * first to the outbox and then to a session step, the slices' handlers or both. The `account`
 * field decides how far a frame gets: without an account, only update news, `auth-failed` and
 * `rejected` are acted on here. Work that awaits something checks afterwards that its socket or
 * epoch is still the current one. `start` must register the client before frames arrive, since
 * `receive` ignores those of a client that isn't registered.
 */
import { MAX_TIMER_MS } from '../../../shared/clock.ts'
import { refusalRef } from '../../../shared/communities/refusals.ts'
import type {
  ClientFrame,
  IceServer,
  ServerFeatures,
  ServerFrame,
  ServerFrameOf,
} from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import type { GatewayChannel } from './channel.ts'
import { GatewayClient } from './client.ts'
import type { ConnectionHost, SignOutReason } from './connection-host.ts'
import { guarded, guardedAnswer } from './guarded.ts'
import { helloFrame } from './hello.ts'
import { readStoredOutbox } from './outbox-policy.ts'
import type { OutboxHost } from './plain-outbox.ts'
import type { GatewayEnvironment } from './socket.ts'

const TOKEN_RETRY_MS = 2000
const TURN_RENEWAL_SHARE = 0.8 // of the credentials' lifetime

/** The connection that an epoch works for. */
export interface EpochOwner {
  channel: GatewayChannel
  environment: GatewayEnvironment
  host(): ConnectionHost
  authenticate(frame: ServerFrameOf<'auth-ok'>): void
  loseAuthentication(): void
  forgetAccount(): void
  resetSlices(): void
  requireUpdate(minVersion: string): void
  setFeatures(features?: ServerFeatures): void
  setTurnServers(turnServers: IceServer[]): void
}

/**
 * Whether an epoch has an account. One that found no token, or was signed out, never gains an account: a token stored
 * afterwards belongs to the next sign-in, and this epoch's queue must not be sent in that name.
 */
type Account = 'unconfirmed' | 'confirmed' | 'none' | 'signed-out'

/**
 * `session-expired` gives "expired" and any other reason that starts with `session-` gives
 * "revoked". The rest give null, which leaves the person signed in.
 */
function signOutReasonFor(rejection: string): SignOutReason | null {
  if (!rejection.startsWith('session-')) return null
  return rejection === 'session-expired' ? 'expired' : 'revoked'
}

/** Whether `frame` can be the one that was refused. The refusal of a friend action doesn't say which. */
function isRefusedBy(refusal: ServerFrameOf<'friend-error' | 'community-error'>, frame: ClientFrame): boolean {
  if (refusal.type === 'friend-error') return frame.type === 'friend-request' || frame.type === 'friend-respond'
  // A refusal without a `ref` falls back to the frame's own, so then the type alone decides.
  return frame.type === refusal.for && (refusal.ref ?? refusalRef(frame)) === refusalRef(frame)
}

/** One server address and one sign-in: writes each socket's hello, reads the session's frames, hands on the rest. */
export class Epoch {
  private readonly serverUrl: string
  private readonly owner: EpochOwner
  private readonly client: GatewayClient
  private account: Account = 'unconfirmed'
  private cancelTokenRetry = () => {}
  private cancelTurnRenewal = () => {}

  constructor(serverUrl: string, owner: EpochOwner) {
    const { environment } = owner
    this.serverUrl = serverUrl
    this.owner = owner
    const outboxHost: OutboxHost = {
      save: (entries) => this.host.adapter.outbox?.save(entries),
      onDrop: (entries) => this.reportDropped(entries),
      onUnconfirmed: (what) => guarded('telling what is unconfirmed', () => this.host.onUnconfirmed?.(what)),
      settingOf: (frame) => guarded(`comparing ${frame.type}`, () => this.host.syncs.settingOf?.(frame)),
    }
    this.client = new GatewayClient(serverUrl, outboxHost, environment)
    this.client.onOpen = () => void this.sayHello(this.client.watchSocket())
    this.client.onMessage = (frame) => this.receive(frame)
    // Only the token retry ends with the socket. The TURN renewal timer runs on until `end`, a
    // sign-in's new credentials or its own firing.
    this.client.onClose = () => {
      this.cancelTokenRetry()
      owner.loseAuthentication()
    }
  }

  /**
   * The refs are set first because `isCurrent` compares against them. Reading the stored queue
   * isn't awaited, so it may finish before or after the connection is authenticated.
   */
  start(): void {
    this.owner.channel.gwRef.current = this.client
    this.owner.channel.plainRef.current = this.client.outbox
    void this.restoreStoredQueue()
    this.client.connect()
  }

  /**
   * Clearing the refs makes `isCurrent` false, so late frames and a queue still being read are
   * ignored. They are cleared without a check of whose they are, so this must run before the next
   * epoch's `start`.
   */
  end(): void {
    this.cancelTokenRetry()
    this.cancelTurnRenewal()
    this.client.close()
    this.owner.channel.gwRef.current = null
    this.owner.channel.plainRef.current = null
  }

  /**
   * Asked anew at each use, so a callback that runs late reaches the host of that moment, not the
   * one at construction.
   */
  private get host(): ConnectionHost {
    return this.owner.host()
  }

  private get isCurrent(): boolean {
    return this.owner.channel.gwRef.current === this.client
  }

  private get withoutAccount(): boolean {
    return this.account === 'none' || this.account === 'signed-out'
  }

  private async restoreStoredQueue(): Promise<void> {
    const stored = await guardedAnswer('reading the stored queue', () => this.host.adapter.outbox?.load())
    // While the queue was being read, the epoch may have ended or the person been signed out. Its
    // entries must not be adopted then.
    if (!this.isCurrent || this.account === 'signed-out') return
    const adopted = this.client.restoreOutbox(readStoredOutbox(stored ?? []))
    this.client.outbox.setPersistReady()
    if (adopted.length === 0) return
    guarded('showing the stored queue', () => this.host.syncs.restoreOutbox?.(adopted))
    // If `auth-ok` came during the read, its flush ran without these entries, so they need one of
    // their own. Otherwise the flush in `authenticated` takes them.
    if (this.client.isLive) this.client.flushOutbox()
  }

  private reportDropped(entries: readonly OutboxEntry[]): void {
    guarded('marking dropped sends', () => this.host.syncs.outboxDropped?.(entries))
    guarded('reporting dropped frames', () => this.host.adapter.onOutboxDrop?.(entries))
  }

  private async sayHello(onSameSocket: () => boolean): Promise<void> {
    const appVersion = await guardedAnswer('reading the version', () => this.host.adapter.getAppVersion?.())
    const login = await guardedAnswer('reading the session token', () => this.readLogin())
    const deviceLabel = await guardedAnswer('reading the device label', () => this.host.adapter.getDeviceLabel?.())
    // The three reads take time. If the socket was replaced meanwhile, its successor gets a hello
    // from its own `onOpen`.
    if (!onSameSocket()) return
    if (!login) {
      // A hello without the token would have the person's messages refused in silence.
      this.cancelTokenRetry = this.owner.environment.clock.after(TOKEN_RETRY_MS, () => this.sayHello(onSameSocket))
      return
    }
    if (!login.token) this.noTokenFound()
    // Asked again here, because the account may have been lost during the reads or in
    // `noTokenFound`. The hello still goes out, with a null token.
    const sessionToken = this.withoutAccount ? null : login.token
    const { adapter, syncs } = this.host
    this.client.send(helloFrame(adapter, { appVersion, sessionToken, deviceLabel }, syncs.secretCapabilities()))
  }

  /**
   * The wrapping object tells "there is no token" from "the read failed": the first is `{ token:
   * null }`, the second leaves `login` undefined and leads to a retry.
   */
  private async readLogin(): Promise<{ token: string | null }> {
    return { token: this.withoutAccount ? null : await this.host.adapter.getSessionToken(this.serverUrl) }
  }

  private noTokenFound(): void {
    if (this.withoutAccount) return
    // Nobody was signed in, so there is nothing to sign out of. With a confirmed account, or a
    // host that counts as signed in, a missing token is a sign-out instead.
    if (this.account === 'unconfirmed' && !this.host.signedIn) {
      this.account = 'none'
      return
    }
    console.warn('[gateway] the session token is gone')
    this.serverSignOut('auth-failed')
  }

  private receive(frame: ServerFrame): void {
    if (!this.isCurrent) return
    this.client.outbox.onFrame(frame)
    if (frame.type === 'community-list') this.client.repeatedReads.communitiesListed()
    switch (frame.type) {
      case 'update-available':
        console.info(`[gateway] update-available v${frame.version} — checking now`)
        this.host.adapter.onUpdateAvailable?.(frame.version)
        break
      case 'auth-failed':
        this.authFailed(frame)
        break
      case 'rejected':
        this.rejected(frame.reason)
        break
      default:
        if (!this.withoutAccount) this.receiveForAccount(frame)
    }
  }

  /**
   * `session-token` and `turn-credentials` end here and never reach the slices. `auth-ok` reaches
   * them from within `authenticated`, while the cases that break go on to them below.
   */
  private receiveForAccount(frame: ServerFrame): void {
    switch (frame.type) {
      case 'auth-ok':
        this.authenticated(frame)
        return
      case 'session-token':
        void this.adoptRotatedToken(frame.token)
        return
      case 'turn-credentials':
        this.takeTurnCredentials(frame)
        return
      case 'features-update':
        this.owner.setFeatures(frame.features)
        break
      case 'self-updated':
        console.info('[gateway] identity updated')
        this.owner.channel.selfIdRef.current = frame.self.id
        this.tellAuth(frame.self)
        break
    }
    // True swallows the frame: the slices don't see it, and the flush below is skipped too.
    if (this.isNoError(frame)) return
    this.handToSlices(frame)
    // A setting that waited may have waited for this frame.
    if (this.client.outboxSize() > 0) this.client.flushOutbox()
  }

  /** The refusal of what the page repeated by itself, where nobody waits for an answer any more. */
  private isNoError(frame: ServerFrame): boolean {
    if (frame.type === 'message-edit-rejected' && frame.reason === 'stale') return this.editAgain(frame.messageId)
    if (frame.type !== 'friend-error' && frame.type !== 'community-error') return false
    if (frame.type === 'community-error' && this.client.repeatedReads.has(frame)) return true
    return this.client.outbox.onRefused(
      (refused) => isRefusedBy(frame, refused),
      (refused) => this.host.syncs.isDone?.(refused, frame.error) === true,
    )
  }

  /** Whether the edit was refused only because the answer to the person's own edit before it was lost. */
  private editAgain(messageId: string): boolean {
    // If no message is held, no edit is to be repeated or `send` doesn't take it, the result is
    // false and the slices get the refusal.
    const held = this.host.syncs.messageOf?.(messageId)
    const edit = held && this.client.outbox.editOverOwn(held)
    return edit !== undefined && this.client.send(edit)
  }

  private handToSlices(frame: ServerFrame): void {
    // Checked again, since the calls to the owner and the host just before may have ended this
    // epoch.
    if (!this.isCurrent) return
    const what = `handling ${frame.type}`
    for (const handle of this.host.syncs.handlers) guarded(what, () => handle(frame))
  }

  private tellAuth(...news: Parameters<ConnectionHost['onAuth']>): void {
    guarded('telling who is signed in', () => this.host.onAuth(...news))
  }

  /**
   * The order matters. The client is marked authenticated before `turn-request` is sent, because
   * that type is dropped without a live connection. The slices handle `auth-ok` before the queue
   * is flushed.
   */
  private authenticated(frame: ServerFrameOf<'auth-ok'>): void {
    console.info('[gateway] authenticated')
    this.account = 'confirmed'
    this.client.markAuthenticated()
    this.owner.authenticate(frame)
    this.tellAuth(frame.self)
    this.client.send({ type: 'turn-request' })
    this.handToSlices(frame)
    const unanswered = this.client.outbox.unackedCount
    if (unanswered > 0) console.info(`[gateway] resending ${unanswered} unanswered message(s)`)
    this.client.flushOutbox()
  }

  private authFailed({ reason, minVersion }: ServerFrameOf<'auth-failed'>): void {
    // This is no sign-out: the account state and the queue are left as they are here.
    if (reason === 'update-required') {
      console.warn(`[gateway] this version is below the server's minimum (${minVersion ?? '?'})`)
      this.owner.requireUpdate(minVersion ?? '')
      return
    }
    console.warn('[gateway] session rejected')
    this.serverSignOut(reason === 'expired' ? 'expired' : 'auth-failed')
  }

  private rejected(rejection: string): void {
    console.warn(`[gateway] rejected: ${rejection}`)
    const reason = signOutReasonFor(rejection)
    if (reason) this.serverSignOut(reason)
  }

  /** The client stays connected, without an account, for news of updates. */
  private serverSignOut(reason: SignOutReason): void {
    // From here on, a stored queue that is still being read is not adopted, so it can't refill the
    // outbox that is cleared below.
    this.account = 'signed-out'
    this.owner.forgetAccount()
    this.client.markSignedOut()
    this.client.clearOutbox()
    this.owner.resetSlices()
    this.tellAuth(null, reason)
  }

  /** Unacknowledged, the server goes on with the old token. The acknowledgement means something only on this socket. */
  private async adoptRotatedToken(token: string): Promise<void> {
    // Taken before the token is stored; taken afterwards, it could watch a newer socket.
    const onSameSocket = this.client.watchSocket()
    const store = () => this.host.adapter.onSessionToken?.(token, this.serverUrl)
    const stored = await guardedAnswer('storing the rotated token', store)
    if (stored && onSameSocket()) this.client.send({ type: 'session-token-ack' })
  }

  /**
   * Each answer replaces the renewal planned by the one before. Without a positive lifetime, no
   * renewal is planned.
   */
  private takeTurnCredentials({ iceServers, ttlSec = 0 }: ServerFrameOf<'turn-credentials'>): void {
    this.owner.setTurnServers(iceServers)
    this.cancelTurnRenewal()
    if (ttlSec <= 0) return
    // A lifetime of 3600 seconds gives 3600 × 1000 × 0.8 = 2,880,000 ms, so new credentials are
    // asked for after 48 minutes. The cap bounds the delay for very long lifetimes.
    const renewInMs = Math.min(MAX_TIMER_MS, ttlSec * 1000 * TURN_RENEWAL_SHARE)
    this.cancelTurnRenewal = this.owner.environment.clock.after(renewInMs, () => {
      if (!this.withoutAccount) this.client.send({ type: 'turn-request' })
    })
  }
}
