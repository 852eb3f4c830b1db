import { type MainLogin, OFFICIAL_SERVICE } from '../session/login-record.ts'

/** The page matches the words of these two. */
export const NOT_THIS_LOGIN = 'not this login'
const BOUND_TO_ANOTHER = 'bound to another login'

interface BoundLogin {
  userId: string
  sessionId: string
  /** Where that user id means something. */
  service: string
}

export const serviceOfLogin = (login: MainLogin): string =>
  login.kind === 'signed-out' ? OFFICIAL_SERVICE : login.service

/** Which user and session the page may speak for. It is tied to the login that the main process holds itself. */
export class Binding {
  readonly #mainLogin: () => Promise<MainLogin>
  #bound: BoundLogin | null = null
  /** A login from before user ids were recorded belongs to whoever binds first, until the process ends. */
  #firstBound: string | null = null
  #unbinds = 0

  constructor(mainLogin: () => Promise<MainLogin>) {
    this.#mainLogin = mainLogin
  }

  get userId(): string | null {
    return this.#bound?.userId ?? null
  }

  get service(): string | null {
    return this.#bound?.service ?? null
  }

  async bind(userId: string, sessionId: string): Promise<void> {
    const ensureSameLogin = this.watch()
    const login = await this.#mainLogin()
    ensureSameLogin()
    const service = serviceOfLogin(login)
    const bound = this.#bound
    if (bound && (bound.userId !== userId || bound.service !== service)) throw new Error(BOUND_TO_ANOTHER)
    const owner = login.kind === 'account' ? login.userId : (this.#firstBound ?? userId)
    if (login.kind === 'signed-out' || owner !== userId) throw new Error(NOT_THIS_LOGIN)
    this.#firstBound ??= userId
    this.#bound = { userId, sessionId, service }
  }

  unbind(): void {
    this.#bound = null
    this.#unbinds++
  }

  /** Returns a check for after a wait: it fails once there was a sign-out, even if the same person is back. */
  watch(): () => void {
    const unbinds = this.#unbinds
    return () => {
      if (unbinds !== this.#unbinds) throw new Error(NOT_THIS_LOGIN)
    }
  }

  mine(userId: unknown): string {
    if (!this.#bound || userId !== this.#bound.userId) throw new Error(NOT_THIS_LOGIN)
    return this.#bound.userId
  }

  mySession(sessionId: unknown): string {
    if (!this.#bound || sessionId !== this.#bound.sessionId) throw new Error(NOT_THIS_LOGIN)
    return this.#bound.sessionId
  }
}
