// The person's changes to the account's devices. An outcome is "ok", "declined", "unanswered" or the server's refusal.
import type { CertifiedState } from '../../../../bridge/secret-records.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { Generation, SyncCore } from './core.ts'
import { settlePending } from './first-identity.ts'
import { certifiedOf } from './state.ts'
import { outcomeOf, unprovenOutcome } from './writes.ts'

/** With `landsAt`, the reset waits for a veto until then. */
type StartFreshOutcome = { ok: true; landsAt?: number } | { ok: false; refused: string }

/** The vault signs nothing then, and couldn't say why. */
const isDisowned = (sync: SyncCore) => certifiedOf(sync.state)?.disowned === true

const ownAik = (sync: SyncCore) => certifiedOf(sync.state)?.aikPub ?? null

export async function removeDevice(sync: SyncCore, sdId: string): Promise<string> {
  const { gen, userId } = sync.need()
  if (!(await sync.writes.prepare(gen))) return 'unanswered'
  if (isDisowned(sync)) return 'disowned'
  const successor = await sync.host.removeDevice(userId, sdId)
  if (!successor) return 'declined'
  if (!sync.live(gen)) return 'unanswered'

  const result = await sync.writes.publish(successor)
  await sync.own.syncOn(gen)
  // The server's word isn't enough: the device is removed when the verified list lacks it.
  const devices = sync.live(gen) ? certifiedOf(sync.state)?.devices : undefined
  if (devices?.every((device) => device.sdId !== sdId)) return 'ok'
  return unprovenOutcome(result)
}

/** Removes the devices and changes the identity key, which they know. */
export async function lostOrStolen(sync: SyncCore, lostSdIds: string[]): Promise<string> {
  const { gen, userId, sessionId, nonce } = sync.need()
  if (!sync.host.lostOrStolen) return 'invalid'
  if (!(await sync.own.syncOn(gen))) return 'unanswered'
  if (isDisowned(sync)) return 'disowned'
  const beforeAik = ownAik(sync)
  const reset = await sync.host.lostOrStolen(userId, sessionId, nonce, lostSdIds)
  if (!reset) return 'declined'
  if (!sync.live(gen)) return 'unanswered'

  const { roster, sig, claimSig, link, keys, keptSdIds, revokeSdIds } = reset
  const fields = { roster, sig, claimSig, link, keys, keptSdIds, revokeSdIds }
  const result = await sync.writes.result({ type: 'secret-identity-reset', ...fields })
  const outcome = await settlePending(sync, gen, result, beforeAik)
  if (outcome === 'ok') sync.ring.schedule()
  return outcome
}

/** Takes this device off the list and deletes its keys. Every outcome but "declined" means that the keys are gone. */
export async function leave(sync: SyncCore): Promise<string> {
  const { gen, host } = sync
  if (!gen) return 'unanswered'
  await sync.own.syncOn(gen)
  const report = (await guardedAnswer('reading the vault', () => host.state(gen.userId))) ?? sync.state.vault
  const outcome =
    report?.kind === 'certified'
      ? ((await guardedAnswer('removing this device', () => removeSelf(sync, gen, report))) ?? 'unanswered')
      : 'ok'
  if (outcome === 'declined') return outcome

  const noteLeft = (hasLeft: boolean) => sync.gen?.userId === gen.userId && sync.set({ hasLeft })
  noteLeft(true)
  // The wipe may ask a question of its own, and doesn't tell the answer.
  await host.wipe(gen.userId)
  const isGone = (await sync.readReport(gen)).kind === 'none'
  noteLeft(isGone)
  return isGone ? outcome : 'declined'
}

async function removeSelf(sync: SyncCore, gen: Generation, { devices }: CertifiedState): Promise<string> {
  await sync.writes.flushHeld(gen)
  const successor = await sync.host.removeSelf(gen.userId)
  if (!successor) return 'declined'
  // Nothing could be signed, so a list with other devices still names this one.
  if (successor === 'local') return devices.length > 1 ? 'unpublished' : 'ok'
  return sync.live(gen) ? outcomeOf(await sync.writes.publish(successor)) : 'unanswered'
}

export async function startFresh(sync: SyncCore): Promise<StartFreshOutcome> {
  const { gen, userId, sessionId, nonce } = sync.need()
  await sync.own.syncOn(gen)
  if (!sync.live(gen)) return { ok: false, refused: 'unanswered' }
  const beforeAik = ownAik(sync)
  const { label, platform } = sync.deps.device()
  const request = await sync.host.resetIdentity(userId, sessionId, nonce, label, platform)
  if (!request) return { ok: false, refused: 'declined' }
  if (!sync.live(gen)) return { ok: false, refused: 'unanswered' }

  const result = await sync.writes.result({ type: 'secret-identity-reset', ...request })
  if (result.ok && result.landsAt !== undefined) return { ok: true, landsAt: result.landsAt }
  const outcome = await settlePending(sync, gen, result, beforeAik)
  return outcome === 'ok' ? { ok: true } : { ok: false, refused: outcome }
}
