import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord, parseJson } from '../../shared/json.ts'
import { PRODUCTION_SERVER_URL } from '../../shared/server.ts'
import { isAllowedServerUrl } from './auth-post.ts'
import { createChain } from './chain.ts'
import { loginRecordFile, type MainLogin, ownerOf, SESSION_FILE, SIGNED_OUT, serviceOf } from './login-record.ts'
import type { PendingSignOuts, SignOut } from './pending-sign-outs.ts'
import { type SealedFile, sealedFile } from './sealed-file.ts'
import type { SecretStore } from './secret-store.ts'
import type { SignOutQueues } from './sign-out-queues.ts'

const MIN_ROTATED_TOKEN_LEN = 32
const MAX_ROTATED_TOKEN_LEN = 256

const LOGIN_WARNINGS = {
  noStore: '[auth] OS keychain unavailable — not persisting session (memory-only this run)',
  failed: '[auth] could not persist session:',
}
const ROTATION_WARNINGS = {
  noStore: '[auth] OS keychain unavailable — not adopting a rotated session',
  failed: '[auth] could not persist a rotated session:',
}

/** A token and the address that issued it. They are sealed together, so neither can be swapped. */
export interface Credential {
  token: string
  serverUrl: string
}

/** A sign-out that is written down and has yet to be posted. */
interface QueuedSignOut {
  signOut: SignOut
  queue: PendingSignOuts
}

/** `on-disk`: nothing has happened in this run, so whatever the last one left holds. */
type LoginState =
  | { at: 'on-disk'; lastRead?: Credential }
  | { at: 'held'; credential: Credential; remembered: boolean }
  | { at: 'signed-out' }

/** A bare token is from before the issuer was kept: only the official service may have it. */
function parseCredential(text: string): Credential | null {
  const record = parseJson(text)
  if (!isRecord(record)) return text ? { token: text, serverUrl: PRODUCTION_SERVER_URL } : null
  const { token, serverUrl } = record
  return typeof token === 'string' && typeof serverUrl === 'string' ? { token, serverUrl } : null
}

const isIssuer = (credential: Credential, serverUrl: string) =>
  isAllowedServerUrl(serverUrl) && serviceOf(serverUrl) === serviceOf(credential.serverUrl)

/** The session token and the account it stands for. Calls run one at a time, so none sees half a change. */
export class Login {
  readonly #chain = createChain()
  readonly #store: SecretStore
  readonly #queues: SignOutQueues
  readonly #sessionPath: string
  readonly #sessionFile: SealedFile<Credential>
  readonly #recordFile: ReturnType<typeof loginRecordFile>
  #state: LoginState = { at: 'on-disk' }
  #record: MainLogin | null = null

  constructor(folder: string, store: SecretStore, queues: SignOutQueues) {
    this.#store = store
    this.#queues = queues
    this.#sessionPath = join(folder, SESSION_FILE)
    this.#sessionFile = sealedFile(this.#sessionPath, store, {
      marker: { enc: true },
      parse: parseCredential,
      unencrypted: 'read',
    })
    this.#recordFile = loginRecordFile(folder)
  }

  mainLogin(): Promise<MainLogin> {
    return this.#chain.run(async () => (await this.#readRecord()) ?? (await this.#loginByToken()) ?? SIGNED_OUT)
  }

  /** Null when nobody is signed in, and while it can't be told who is. */
  owner(): Promise<string | null> {
    return this.#chain.run(async () => ownerOf((await this.#readRecord()) ?? SIGNED_OUT))
  }

  isRemembered(): boolean {
    if (this.#state.at === 'held') return this.#state.remembered
    return this.#state.at === 'on-disk' && existsSync(this.#sessionPath)
  }

  /** Null unless that server issued it. Fails when the disk or the secret store can't be read just now. */
  tokenFor(serverUrl: string): Promise<string | null> {
    return this.#chain.run(async () => (await this.#usableAt(serverUrl))?.token ?? null)
  }

  /**
   * Returns the previous login, and whether the new one is stored on disk. A token that names no account never is: the
   * next start couldn't tell whose it is.
   */
  begin(credential: Credential, record: MainLogin, wantsRemembering: boolean) {
    const remember = wantsRemembering && record.kind === 'account'
    return this.#chain.run(async () => {
      const previous = await this.#readRecord()
      // Delete the old files first and write the token last: a kill never leaves a token beside another account.
      await this.#removeFiles()
      if (remember && (await this.#store.isAvailable())) await this.#recordFile.write(record)
      const remembered = remember && (await this.#sessionFile.write(JSON.stringify(credential), LOGIN_WARNINGS))
      if (!remembered) await this.#removeFiles()
      this.#state = { at: 'held', credential, remembered }
      this.#record = record
      return { previous, remembered }
    })
  }

  /** Undoes `begin` for this credential, if it is still the one in use. */
  withdraw(credential: Credential): Promise<void> {
    return this.#chain.run(async () => {
      if (this.#state.at !== 'held' || this.#state.credential !== credential) return
      this.#markSignedOut()
      await this.#removeFiles()
    })
  }

  /** True only when the new token is kept as durably as the one it replaces. */
  async rotate(token: string, serverUrl: string): Promise<boolean> {
    if (token.length < MIN_ROTATED_TOKEN_LEN || token.length > MAX_ROTATED_TOKEN_LEN) return false
    return this.#chain.run(async () => {
      const old = await this.#usableAt(serverUrl).catch(() => null)
      if (!old) return false
      const credential = { ...old, token }
      const remembered = this.isRemembered()
      if (remembered && !(await this.#sessionFile.write(JSON.stringify(credential), ROTATION_WARNINGS))) return false
      this.#state = { at: 'held', credential, remembered }
      return true
    })
  }

  /**
   * Signs out on this device without waiting for any server. The sign-out is written down first and the session
   * deleted last, so that a start after a kill in between can tell what was going on.
   */
  end(serverUrl: string, forgetPerson: () => Promise<void>): Promise<QueuedSignOut | null> {
    return this.#chain.run(async () => {
      // A keychain that has locked since the start must not leave the session alive at the server.
      const lastRead = this.#state.at === 'on-disk' ? this.#state.lastRead : undefined
      const credential = (await this.#credential().catch(() => null)) ?? lastRead
      const queued = credential ? await this.#queue(credential, serverUrl) : null
      this.#markSignedOut()
      await forgetPerson()
      await this.#removeFiles()
      return queued
    })
  }

  /** Completes a sign-out in which the last run died, and says whether there was one. */
  finishInterruptedSignOut(): Promise<boolean> {
    return this.#chain.run(async () => {
      const credential = await this.#credential().catch(() => null)
      if (!credential || !(await this.#queues.kept.holds(credential.token).catch(() => false))) return false
      this.#markSignedOut()
      await this.#removeFiles()
      return true
    })
  }

  isBusy(): boolean {
    return this.#chain.isBusy()
  }

  settled(): Promise<void> {
    return this.#chain.settled()
  }

  /** Null while it can't be told who is signed in. */
  async #readRecord(): Promise<MainLogin | null> {
    if (this.#record) return this.#record
    const account = await this.#recordFile.read()
    if (account === 'unreadable') return null
    this.#record = account === 'absent' ? await this.#loginByToken() : account
    return this.#record
  }

  /** Without the account, the address sealed beside the token still tells the service. */
  async #loginByToken(): Promise<MainLogin | null> {
    try {
      const credential = await this.#credential()
      return credential ? { kind: 'legacy', service: serviceOf(credential.serverUrl) } : SIGNED_OUT
    } catch {
      return null
    }
  }

  async #credential(): Promise<Credential | null> {
    if (this.#state.at === 'held') return this.#state.credential
    if (this.#state.at === 'signed-out') return null
    const read = await this.#sessionFile.read()
    if (read.at === 'unreadable') throw new Error(`the session can't be read just now: ${read.error}`)
    if (read.at === 'absent') return null
    this.#state = { at: 'on-disk', lastRead: read.value }
    return read.value
  }

  async #usableAt(serverUrl: string): Promise<Credential | null> {
    const credential = await this.#credential()
    if (!credential || !isIssuer(credential, serverUrl)) return null
    return this.#state.at === 'on-disk' && (await this.#queues.kept.holds(credential.token)) ? null : credential
  }

  async #queue(credential: Credential, addressInUse: string): Promise<QueuedSignOut> {
    // Prefer the issuer's address that is in use: it is known to be reachable.
    const signOut = isIssuer(credential, addressInUse) ? { ...credential, serverUrl: addressInUse } : credential
    const { kept, thisRun } = this.#queues
    if (this.isRemembered() && (await kept.record(signOut))) return { signOut, queue: kept }
    await thisRun.record(signOut)
    return { signOut, queue: thisRun }
  }

  #markSignedOut(): void {
    this.#state = { at: 'signed-out' }
    this.#record = SIGNED_OUT
  }

  async #removeFiles(): Promise<void> {
    await this.#sessionFile.remove()
    await this.#recordFile.remove()
  }
}
