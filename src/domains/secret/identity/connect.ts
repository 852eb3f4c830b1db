import type { Generation, SyncCore } from './core.ts'
import { claimIfHeld } from './own-chain.ts'
import { retryDelayMs } from './replies.ts'
import { maybeUpgrade } from './upgrade.ts'

/** Brings a new connection into step with the vault. Rejects when the vault can't be bound, read or claimed with. */
export async function connect(sync: SyncCore, gen: Generation): Promise<void> {
  if (!gen.sessionId) return
  if (sync.state.ownSettled) sync.set({ ownSettled: false })
  await sync.host.bind?.(gen.userId, gen.sessionId)
  const vault = await sync.host.state(gen.userId)
  if (!sync.live(gen)) return

  sync.set({ vault, hostError: null })
  if (vault.kind !== 'certified') sync.requestStatus()
  await claimIfHeld(sync, gen)
  const synced = await sync.own.syncOn(gen)
  await readAlerts(sync, gen)
  if (!sync.live(gen)) return

  if (synced) markSettled(sync)
  else settleLater(sync, gen, 1)
  sync.start(gen, maybeUpgrade(sync, gen))
  sync.ring.schedule()
  sync.contacts.fetchUnfinished()
}

async function readAlerts(sync: SyncCore, gen: Generation): Promise<void> {
  if (sync.live(gen)) await sync.added.refresh(gen)
  if (sync.live(gen)) await sync.alerts.refresh()
}

const markSettled = (sync: SyncCore) => sync.set({ ownSettled: true, alertsRevision: sync.alerts.nextRevision() })

function settleLater(sync: SyncCore, gen: Generation, attempt: number): void {
  sync.later(gen, retryDelayMs(attempt), async () => {
    if (sync.state.ownSettled) return
    if (!(await sync.own.syncOn(gen))) return settleLater(sync, gen, attempt + 1)
    await readAlerts(sync, gen)
    if (sync.live(gen)) markSettled(sync)
  })
}
