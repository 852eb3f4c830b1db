// Starting fresh without the identity key waits three days. Whoever holds that key can stop it, signed in or not.
import { type Clock, pause, systemClock } from '../../../../shared/clock.ts'
import { recordOf, UNSOUND } from '../../../../shared/frames/readers.ts'
import { PENDING_RESET_FIELDS, type PendingReset } from '../../../../shared/frames/secret.ts'
import { isRecord } from '../../../../shared/json.ts'
import { SECRET_RESET_DELAY_MS, SECRET_RESET_HOLD_MAX_MS } from '../../../../shared/secret/limits.ts'
import type { SecretHost, SecretHttpPost } from '../host.ts'

const RETRY_MS = 5000
const RATE_LIMITED_RETRY_MS = 30_000
/** A busy server may hold a reset back for longer than it otherwise would. */
const BUSY_GIVE_UP_MS = 30 * 24 * 3_600_000

export interface ResetDeps {
  host: Pick<SecretHost, 'vetoSig' | 'resetCheckSig'>
  httpPost?: SecretHttpPost
  clock?: Clock
}

/** "unknown": the server couldn't be asked, or didn't say. "unsignable": this install lacks the identity key. */
type ResetCheck = { kind: 'none' | 'unknown' | 'unsignable' } | ({ kind: 'pending' } & PendingReset)

const pendingReset = recordOf<PendingReset>(PENDING_RESET_FIELDS)

async function post(httpPost: SecretHttpPost, path: string, request: object) {
  const { status, body } = await httpPost(path, request).catch(() => ({ status: 0, body: null }))
  return { status, body: isRecord(body) ? body : {} }
}

/** Tries until the server answers or the reset can no longer be stopped. True when it was stopped. */
export async function vetoReset(deps: ResetDeps, userId: string, resetId: string, landsAt: number): Promise<boolean> {
  const { host, httpPost, clock = systemClock } = deps
  const sig = await host.vetoSig(userId, resetId)
  if (!sig || !httpPost || !Number.isSafeInteger(landsAt)) return false

  const began = clock.now()
  let until = Math.min(landsAt, began + SECRET_RESET_DELAY_MS) + SECRET_RESET_HOLD_MAX_MS
  do {
    const { status, body } = await post(httpPost, '/secret/reset-veto', { userId, resetId, sig })
    if (status === 200) return body.ok === true
    if (status === 503 || status === 429) until = began + BUSY_GIVE_UP_MS
    else if (status !== 0) return false
    await pause(clock, status === 429 ? RATE_LIMITED_RETRY_MS : RETRY_MS)
  } while (clock.now() < until)
  return false
}

export async function checkPendingReset(deps: ResetDeps, userId: string, tries = 3): Promise<ResetCheck> {
  const { host, httpPost, clock = systemClock } = deps
  if (!httpPost) return { kind: 'unknown' }
  const askAt = async (ts: number) => {
    const signed = await host.resetCheckSig(userId, ts)
    return signed && post(httpPost, '/secret/reset-check', { userId, ts, sig: signed.sig })
  }

  for (let tried = 0; tried < tries; tried++) {
    if (tried > 0) await pause(clock, RETRY_MS)
    const first = await askAt(clock.now())
    if (!first) return { kind: 'unsignable' }
    // This computer's clock may be wrong.
    const { serverTime } = first.body
    const second = first.status === 200 && typeof serverTime === 'number' ? await askAt(serverTime) : null
    const { status, body } = second ?? first
    if (status === 200) return verdictOf(body)
  }
  return { kind: 'unknown' }
}

function verdictOf(body: Record<string, unknown>): ResetCheck {
  if (body.ok !== true) return { kind: 'unknown' }
  if (body.pending === undefined || body.pending === null) return { kind: 'none' }
  const pending = pendingReset(body.pending)
  return pending === UNSOUND ? { kind: 'unknown' } : { kind: 'pending', ...pending }
}
