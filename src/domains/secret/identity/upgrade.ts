/*
 * Publishes a version-2 successor of the account's roster once the host, the feature switch, the
 * own chain and the device list allow it. A missing condition ends the call early, so it can be
 * repeated as state arrives; without a status that shows an identity, it requests one and leaves
 * the rest to a later call.
 */
import type { SecretStatusDevice } from '../../../../shared/frames/secret.ts'
import { SECRET_UPGRADE_STALE_MS } from '../../../../shared/secret/limits.ts'
import type { Generation, SyncCore } from './core.ts'
import { certifiedOf } from './state.ts'

/**
 * A device that never claimed, or claimed longer ago than the limit, doesn't hold the upgrade
 * back. At exactly the limit it still does.
 */
const blocksUpgrade = ({ v2, lastClaimAt }: SecretStatusDevice, now: number) =>
  !v2 && lastClaimAt !== undefined && now - lastClaimAt <= SECRET_UPGRADE_STALE_MS

/** Moves the account to version-2 rosters once every device in use speaks them. One try for each connection. */
export async function maybeUpgrade(sync: SyncCore, gen: Generation): Promise<void> {
  const { v2Switch, status } = sync.state
  const certified = certifiedOf(sync.state)
  if (!sync.host.upgradeV2 || !v2Switch || gen.upgradeTried || !certified) return
  if (!status?.hasIdentity) return sync.requestStatus()
  if (status.devices.some((device) => blocksUpgrade(device, sync.clock.now()))) return

  // Set before the first await, so that an overlapping call stops at the check above. Only a
  // failed preparation gives the try back.
  gen.upgradeTried = true
  if (certified.v2) return
  if (!(await sync.writes.prepare(gen))) {
    gen.upgradeTried = false
    return
  }
  const successor = await sync.host.upgradeV2(gen.userId)
  if (!successor || !sync.live(gen)) return
  const { ok } = await sync.writes.publish(successor)
  await sync.own.syncOn(gen)
  if (ok && sync.live(gen)) sync.ring.schedule()
}
