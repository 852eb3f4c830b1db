import type { HttpResult, LoginResult, PortalResult } from '../../bridge/records.ts'
import type { Clock } from '../../shared/clock.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord } from '../../shared/json.ts'
import { httpBase } from '../../shared/server.ts'
import type { AuthPost } from './auth-post.ts'
import type { Credential } from './login.ts'
import { type MainLogin, ownerOf, SIGNED_OUT, serviceOf } from './login-record.ts'
import type { Session } from './session.ts'
import { SignUpNotes } from './sign-up-notes.ts'

const SECRET_POST_PATHS = ['/secret/reset-veto', '/secret/reset-check']
const SECRET_POST_MAX_CHARS = 4096
const SECRET_POST_TIMEOUT_MS = 15_000

/** What signing in and out asks of the rest of the program. */
interface AuthHost {
  clock: Clock
  authPost: AuthPost
  vault: { boundTo(): string | null; unbind(): void; noteSignUp(userId: string): void }
  onSignOut(): unknown
  openExternal(url: string): Promise<void>
}

const fieldOf = (value: unknown, name: string) => (isRecord(value) ? value[name] : undefined)

function textOf(value: unknown, name: string): string {
  const field = fieldOf(value, name)
  return typeof field === 'string' ? field : ''
}

/** The account requests. They are made here so that no answer with a token in it reaches the page. */
export class Auth {
  readonly #session: Session
  readonly #host: AuthHost
  readonly #signedUpThisRun: SignUpNotes
  /** The latest login request, unless it has been overtaken. */
  #wantedLogin: { serverUrl: string } | null = null

  constructor(session: Session, host: AuthHost) {
    this.#session = session
    this.#host = host
    this.#signedUpThisRun = new SignUpNotes(host.clock)
  }

  /** Finishes the sign-outs that the last run left incomplete. */
  async resume(): Promise<void> {
    if (await this.#session.login.finishInterruptedSignOut()) {
      await Promise.all([this.#clearBelongings(), this.#runSignOutHook()])
    }
    await this.retryPendingSignOuts()
  }

  /** Returns how many the servers settled. */
  async retryPendingSignOuts(): Promise<number> {
    const { kept, thisRun } = this.#session.signOuts
    const [fromDisk, fromMemory] = await Promise.all([kept.flush(), thisRun.flush()])
    return fromDisk + fromMemory
  }

  /**
   * The page asks whenever it has reached a server or changed its address. So this also delivers sign-outs that were
   * made offline, and overtakes a login at another address.
   */
  tokenFor(serverUrl: string): Promise<string | null> {
    if (this.#wantedLogin?.serverUrl !== serverUrl) this.#wantedLogin = null
    return this.#session.login.tokenFor(serverUrl).finally(() => void this.retryPendingSignOuts())
  }

  async signup(serverUrl: string, payload: unknown): Promise<HttpResult> {
    const answer = await this.#host.authPost(serverUrl, '/auth/signup', payload)
    const email = textOf(payload, 'email')
    if (answer.status === 200 && email) this.#signedUpThisRun.note(serverUrl, email)
    return answer
  }

  /** A newer login, a sign-out or another address overtakes a login: its token is then revoked instead of kept. */
  async login(serverUrl: string, payload: unknown, remember: boolean): Promise<LoginResult> {
    const attempt = { serverUrl }
    this.#wantedLogin = attempt
    const answer = await this.#host.authPost(serverUrl, '/auth/login', payload)
    const token = textOf(answer.body, 'token')
    if (answer.status !== 200 || !token) return answer

    const credential = { token, serverUrl }
    const self = fieldOf(answer.body, 'self')
    if (this.#wantedLogin === attempt) {
      const remembered = await this.#adopt(credential, textOf(self, 'id'), textOf(payload, 'email'), remember)
      // It can also be overtaken while it is being written.
      if (this.#wantedLogin === attempt) return { status: 200, body: { self }, remembered }
    }
    await this.#discard(credential)
    return { status: 0, body: { error: 'overtaken' } }
  }

  /** This device is signed out before the server is asked, so neither quitting nor a new login meanwhile matters. */
  async logout(serverUrl: string): Promise<{ ok: true }> {
    const { login, outboxes, deviceKey } = this.#session
    this.#wantedLogin = null
    this.#signedUpThisRun.clear()
    // Queued before `login.end`, so that an outbox load that waits for the login runs after the clearing.
    const outboxesCleared = outboxes.clear()
    const queued = await login.end(serverUrl, async () => {
      this.#host.vault.unbind()
      await Promise.all([outboxesCleared, deviceKey.clear()])
    })
    await Promise.all([queued?.queue.signOut(queued.signOut), this.#runSignOutHook()])
    return { ok: true }
  }

  /** A request in the name of the person who is signed in at that server. */
  async postWithToken(serverUrl: string, path: string, fields: object = {}): Promise<HttpResult> {
    const token = await this.#session.login.tokenFor(serverUrl).catch(() => null)
    if (token === null) return { status: 401, body: { error: 'not-authenticated' } }
    return this.#host.authPost(serverUrl, path, { token, ...fields })
  }

  async openDeveloperPortal(serverUrl: string): Promise<PortalResult> {
    const { status, body } = await this.postWithToken(serverUrl, '/auth/portal/new')
    const url = textOf(body, 'url')
    if (status !== 200 || !url) return { ok: false, reason: status === 401 ? 'not-authenticated' : 'network' }
    if (!url.startsWith(`${httpBase(serverUrl)}/developer/`)) {
      console.warn('[auth] portal URL did not match the configured server — not opening')
      return { ok: false, reason: 'network' }
    }
    await this.#host.openExternal(url)
    return { ok: true }
  }

  /** The two secret-chat requests that need no login. The page gets no general way to post. */
  async secretHttpPost(serverUrl: unknown, path: unknown, body: unknown): Promise<HttpResult> {
    const knownPath = SECRET_POST_PATHS.find((known) => known === path)
    const fits = isRecord(body) && JSON.stringify(body).length <= SECRET_POST_MAX_CHARS
    if (typeof serverUrl !== 'string' || !knownPath || !fits) return { status: 0, body: null }
    return this.#host.authPost(serverUrl, knownPath, body, SECRET_POST_TIMEOUT_MS)
  }

  /** Makes this the device's login, and returns whether it is remembered. */
  async #adopt(credential: Credential, userId: string, email: string, remember: boolean): Promise<boolean> {
    const { serverUrl } = credential
    const record: MainLogin = userId ? { kind: 'account', userId, service: serviceOf(serverUrl) } : SIGNED_OUT
    const { previous, remembered } = await this.#session.login.begin(credential, record, remember)
    const isOtherPerson = previous?.kind === 'account' && ownerOf(previous) !== ownerOf(record)

    const { vault } = this.#host
    const boundTo = vault.boundTo()
    if (boundTo !== null && (isOtherPerson || boundTo !== userId)) vault.unbind()
    if (this.#signedUpThisRun.take(serverUrl, email) && userId) vault.noteSignUp(userId)
    if (isOtherPerson) await this.#clearBelongings()

    void this.retryPendingSignOuts()
    return remembered
  }

  /** Does not wait for the server: a revocation that fails is retried like any sign-out. */
  async #discard(credential: Credential): Promise<void> {
    const { login, signOuts } = this.#session
    await login.withdraw(credential)
    await signOuts.thisRun.record(credential)
    void signOuts.thisRun.signOut(credential)
  }

  #clearBelongings(): Promise<unknown> {
    return Promise.all([this.#session.outboxes.clear(), this.#session.deviceKey.clear()])
  }

  async #runSignOutHook(): Promise<void> {
    try {
      await this.#host.onSignOut()
    } catch (error) {
      console.warn(`[auth] clean-up after sign-out failed: ${errorText(error)}`)
    }
  }
}
