// Keys that one of the account's devices sealed for another. The vault judges them by the own chain, so that comes first.
import type { ServedKeySeal } from '../../../../shared/frames/secret.ts'
import type { Generation, SyncCore } from './core.ts'

export async function onSeals(sync: SyncCore, gen: Generation, seals: ServedKeySeal[]): Promise<void> {
  if (!sync.host.openKeySeals) return
  await sync.own.syncOn(gen)
  if (!sync.live(gen)) return
  const { added } = await sync.host.openKeySeals(gen.userId, seals)
  if (sync.live(gen)) await sync.readReport(gen)
  if (!sync.live(gen)) return
  if (added > 0) {
    sync.hksGrew()
    sync.ring.schedule()
  }
  await sync.alerts.refresh()
}

export async function onSealRequested(sync: SyncCore, gen: Generation, sdId: string): Promise<void> {
  if (!sync.host.resealFor) return
  await sync.own.syncOn(gen)
  const sealed = sync.live(gen) ? await sync.host.resealFor(gen.userId, sdId) : []
  if (sync.live(gen)) for (const seal of sealed) sync.send({ type: 'secret-key-seal-put', ...seal })
}

/** Returns "ok", "disabled", "unanswered" or the server's refusal. */
export async function askForKeys(sync: SyncCore): Promise<string> {
  if (!sync.gen || !sync.state.enabled) return 'disabled'
  const reply = await sync.replies.awaitReply({ type: 'secret-seal-request' }, ['secret-seal-request-result'])
  return reply?.ok ? 'ok' : (reply?.refused ?? 'unanswered')
}
