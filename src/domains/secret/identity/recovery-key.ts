import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { DrawnRecoveryKey } from '../host.ts'
import type { Generation, SyncCore } from './core.ts'
import { certifiedOf } from './state.ts'
import { outcomeOf, unprovenOutcome } from './writes.ts'

/** "pending": the answer was lost, and the verified chain doesn't list the key yet. */
type RecoverySaveOutcome = 'saved' | 'pending' | 'not-saved'

/** Makes a new key and shows it. Nothing is published yet. */
export async function recoveryShow(sync: SyncCore): Promise<'shown' | DrawnRecoveryKey | null> {
  const { gen, userId } = sync.need()
  if (!sync.host.recoveryBegin || !(await sync.writes.prepare(gen))) return null
  const key = await sync.host.recoveryBegin(userId)
  return key && ('shown' in key ? 'shown' : key)
}

export async function recoverySave(sync: SyncCore): Promise<RecoverySaveOutcome> {
  const { gen } = sync
  if (!gen) return 'not-saved'
  try {
    return await publishKey(sync, gen)
  } catch (error) {
    sync.hostFailed(gen, error)
    return 'not-saved'
  } finally {
    await forgetKey(sync, gen)
    await sync.alerts.refresh()
  }
}

async function publishKey(sync: SyncCore, gen: Generation): Promise<RecoverySaveOutcome> {
  const { host } = sync
  if (!host.recoverySave || !host.recoverySaved) return 'not-saved'
  await sync.writes.flushHeld(gen)
  const successor = sync.live(gen) && (await host.recoverySave(gen.userId))
  if (!successor || !sync.live(gen)) return 'not-saved'

  const result = await sync.writes.publish(successor)
  if (!(await sync.own.syncOn(gen))) return 'not-saved'
  if (await host.recoverySaved(gen.userId)) return 'saved'
  return outcomeOf(result) === 'unanswered' ? 'pending' : 'not-saved'
}

export async function forgetKey(sync: SyncCore, gen: Generation | null): Promise<void> {
  if (gen) await guardedAnswer('forgetting the recovery key', () => sync.host.recoveryEnd?.(gen.userId))
}

export async function recoveryCopy({ gen, host }: SyncCore): Promise<boolean> {
  return (gen && (await guardedAnswer('copying the recovery key', () => host.recoveryCopy?.(gen.userId)))) ?? false
}

/** Returns "ok", "invalid", "declined", "unanswered" or the server's refusal. */
export async function recoveryRemove(sync: SyncCore): Promise<string> {
  const { gen, host } = sync
  if (!host.recoveryRemove) return 'invalid'
  if (!gen || !(await sync.writes.prepare(gen))) return 'unanswered'
  const signedOn = certifiedOf(sync.state)?.epoch
  const successor = await host.recoveryRemove(gen.userId)
  if (!successor) return 'declined'
  if (!sync.live(gen)) return 'unanswered'

  const result = await sync.writes.publish(successor)
  await sync.own.syncOn(gen)
  await sync.alerts.refresh()
  // The lost key opens the history for as long as the verified chain stands still, whatever the server says.
  const head = sync.live(gen) ? certifiedOf(sync.state) : null
  return head && head.epoch !== signedOn ? outcomeOf(result) : unprovenOutcome(result)
}
