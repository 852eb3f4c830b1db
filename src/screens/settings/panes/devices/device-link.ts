// The one-time code with which a phone signs in to this account.
import type { HttpResult } from '../../../../../bridge/records.ts'
import type { LinkMaterial } from '../../../../../bridge/secret-records.ts'
import type { Clock } from '../../../../../shared/clock.ts'
import { MAX_TIMER_MS } from '../../../../../shared/clock.ts'
import { errorText } from '../../../../../shared/errors.ts'
import { isRecord } from '../../../../../shared/json.ts'
import type { SecretSyncController } from '../../../../domains/secret/index.ts'
import { guardedAnswer } from '../../../../ground/gateway/guarded.ts'
import { createStore } from '../../../../ground/state/store.ts'
import { UNREACHABLE } from './requests.ts'

const POLL_MS = 3000
const REPLACE_AHEAD_MS = 5000
const MIN_SHOWN_MS = 1000

const SECRET_LINK_QR_CAPTURE_LIVE =
  'Stop sharing your screen first, then try again — a sign-in code can’t be shown during a share.'

export type LinkState =
  | { at: 'minting' }
  | { at: 'error'; message: string }
  | { at: 'ready'; code: string; secret?: LinkMaterial }
  | { at: 'redeemed' }

/** Lets the phone that scans the code read secret chats too. */
export type SecretLink = Pick<SecretSyncController, 'approveLink' | 'cancelRun' | 'linkRedeemed'>

export interface LinkHost {
  clock: Clock
  /** Both give null when the call failed. */
  mint(): Promise<HttpResult | null>
  statusOf(code: string): Promise<HttpResult | null>
  /** Keeps the window from being captured. Calls take effect in their order. */
  protect(on: boolean): Promise<unknown>
  onRedeemed(): void
}

const fieldOf = (result: HttpResult | null, name: string) => (isRecord(result?.body) ? result.body[name] : undefined)

export function mintErrorMessage(result: HttpResult | null): string {
  if (result?.status === 0 && fieldOf(result, 'error') === 'insecure-server-url') {
    return 'This server URL isn’t allowed — use a wss:// (or local ws://) server.'
  }
  if (!result || result.status === 0) return UNREACHABLE
  if (result.status === 401) return 'You need to be signed in to link a device.'
  if (result.status === 429) return 'Too many attempts — wait a moment and try again.'
  return 'Something went wrong generating a code — try again.'
}

/** The text of the QR code, which the phone app reads. */
export const buildLinkQrPayload = (link: { url: string; code: string; secret?: LinkMaterial }): string =>
  JSON.stringify({ type: 'palvorin-link', v: 1, ...link })

/** Measured by the server's clock where it is known. */
function mintedCode(result: HttpResult | null, now: number) {
  const code = fieldOf(result, 'code')
  const expiresAt = fieldOf(result, 'expiresAt')
  if (result?.status !== 200 || typeof code !== 'string' || typeof expiresAt !== 'number') return null
  return { code, lifeMs: Math.min(expiresAt - (result.servedAt ?? now), MAX_TIMER_MS) }
}

/** One code from its request until it leaves the screen. */
interface Run {
  code?: string
  protecting?: boolean
  /** The approval that this code opened, for as long as it is the run's to cancel. */
  approval?: { by: SecretLink; link: LinkMaterial }
  cancelReplacement?(): void
}

async function openApproval(by: SecretLink): Promise<Run['approval']> {
  const link = await guardedAnswer('opening an approval', () => by.approveLink())
  return link ? { by, link } : undefined
}

function cancelApproval(run: Run) {
  run.approval?.by.cancelRun(run.approval.link)
  run.approval = undefined
}

/** From here on the approval goes on without the pane. */
function handOverApproval(run: Run, sessionId: unknown) {
  const { approval } = run
  if (!approval || typeof sessionId !== 'string') return
  run.approval = undefined
  void guardedAnswer('approving the linked phone', () => approval.by.linkRedeemed(sessionId))
}

export function createDeviceLink(host: LinkHost) {
  const { clock } = host
  const state = createStore<LinkState>({ at: 'minting' })
  /** By code. A code that has left the screen is still polled until it expires: a phone may just have scanned it. */
  const polls = new Map<string, { stop(): void; expiresAt: number }>()
  let run: Run | null = null
  let secretLink: SecretLink | null = null

  function endRun() {
    run?.cancelReplacement?.()
    if (run) cancelApproval(run)
    // The window stays protected if this fails, which harms nobody.
    if (run?.protecting) host.protect(false).catch(() => {})
    run = null
  }

  function stopPolling(code: string) {
    polls.get(code)?.stop()
    polls.delete(code)
  }

  function stop() {
    endRun()
    for (const code of polls.keys()) stopPolling(code)
  }

  async function ask(code: string) {
    const lastTime = clock.monotonic() > (polls.get(code)?.expiresAt ?? 0)
    const result = await host.statusOf(code)
    if (!polls.has(code)) return
    const status = result?.status === 200 ? fieldOf(result, 'status') : undefined
    if (status === 'redeemed') {
      // An older code's approval is over, and the newer one's was never shown to that phone.
      if (run?.code === code) handOverApproval(run, fieldOf(result, 'sessionId'))
      stop()
      state.set({ at: 'redeemed' })
      host.onRedeemed()
    } else if (status === 'expired' || (lastTime && run?.code !== code)) {
      stopPolling(code)
      if (run?.code === code) void refresh()
    }
  }

  function poll(code: string, lifeMs: number) {
    let asking = false
    const tick = async () => {
      if (asking) return
      asking = true
      await ask(code)
      asking = false
    }
    stopPolling(code)
    polls.set(code, { stop: clock.every(POLL_MS, () => void tick()), expiresAt: clock.monotonic() + lifeMs })
  }

  /** False only while a screen share is live. Any other failure doesn't hold the code back. */
  async function protect(own: Run): Promise<boolean> {
    own.protecting = true
    return host.protect(true).then(
      () => true,
      (error) => {
        own.protecting = false
        return !errorText(error).includes('screen share live')
      },
    )
  }

  async function refresh() {
    endRun()
    const own: Run = {}
    run = own
    state.set({ at: 'minting' })

    const result = await host.mint()
    if (run !== own) return
    const minted = mintedCode(result, clock.now())
    if (!minted) return state.set({ at: 'error', message: mintErrorMessage(result) })

    if (secretLink) own.approval = await openApproval(secretLink)
    if (run !== own) return cancelApproval(own)

    const mayShow = await protect(own)
    if (run !== own) return
    if (!mayShow) {
      cancelApproval(own)
      return state.set({ at: 'error', message: SECRET_LINK_QR_CAPTURE_LIVE })
    }

    const { code, lifeMs } = minted
    own.code = code
    own.cancelReplacement = clock.after(Math.max(MIN_SHOWN_MS, lifeMs - REPLACE_AHEAD_MS), () => void replace(code))
    poll(code, lifeMs)
    state.set({ at: 'ready', code, secret: own.approval?.link })
  }

  /** A phone that redeemed the code since the last poll must not lose its approval. */
  async function replace(code: string) {
    await ask(code)
    if (run?.code === code) void refresh()
  }

  /** Shows codes until the returned function is called. After a redemption only `refresh` brings a new one. */
  function start(approver: SecretLink | null = null): () => void {
    secretLink = approver
    if (state.get().at !== 'redeemed') void refresh()
    return stop
  }

  return { state, start, refresh }
}
