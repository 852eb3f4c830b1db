import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { Generation, SyncCore } from './core.ts'
import { runLive } from './runs/view.ts'
import { certifiedOf } from './state.ts'
import { unprovenOutcome, type WriteResult, wasRefused } from './writes.ts'

/** Once for each connection. The vault makes nothing unless this install has just signed the account up. */
export async function setUpSilently(sync: SyncCore, gen: Generation): Promise<void> {
  const { enabled, vault, run } = sync.state
  if (gen.silentTried || !enabled || !vault || vault.kind === 'certified' || runLive(run)) return
  if (vault.kind === 'device' && (vault.displaced || vault.red)) return

  gen.silentTried = true
  const onRequest = () => sync.set({ settingUp: true })
  await guardedAnswer('setting up secret chats', () => setUp(sync, { onRequest }))
  if (sync.live(gen) && sync.state.settingUp) sync.set({ settingUp: false })
}

/** Makes this install the account's first device. Returns "ok", "declined", "unanswered" or the server's refusal. */
export async function setUp(sync: SyncCore, silent?: { onRequest(): void }): Promise<string> {
  const { gen, userId, sessionId, nonce } = sync.need()
  const { label, platform } = sync.deps.device()
  const opts = silent && { silent: true }
  const request = await sync.host.createIdentity(userId, sessionId, nonce, label, platform, opts)
  if (!request) return 'declined'
  if (!sync.live(gen)) return 'unanswered'

  silent?.onRequest()
  const result = await sync.writes.result({ type: 'secret-identity-publish', ...request })
  if (!result.ok) {
    sync.requestStatus()
    return settlePending(sync, gen, result, null)
  }
  const outcome = await settlePending(sync, gen, result, null)
  if (sync.live(gen)) {
    if (outcome === 'ok') sync.set({ claimed: true })
    sync.requestStatus()
  }
  return outcome
}

/** After a new identity key was sent, the own chain decides whether it landed. */
export async function settlePending(
  sync: SyncCore,
  gen: Generation,
  result: WriteResult,
  beforeAik: string | null,
): Promise<string> {
  const chainRead = await sync.own.syncOn(gen)
  if (!sync.live(gen)) return 'unanswered'
  const certified = certifiedOf(sync.state)
  if (certified && certified.aikPub !== beforeAik) return 'ok'
  // In every other case the key is kept, so that the next try sends the same bytes.
  if (wasRefused(result) && chainRead) await sync.host.discardPending(gen.userId)
  return unprovenOutcome(result)
}
