import type { SuccessorFrame } from '../../../../bridge/secret-records.ts'
import type { SecretWriteFrame, SecretWriteOp } from '../../../../shared/frames/secret.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { Generation } from './core.ts'
import type { SecretFrame } from './state.ts'
import { Subject } from './subject.ts'

export type WriteResult = SecretFrame<'secret-result'>

const OPS: Record<SecretWriteFrame['type'], SecretWriteOp> = {
  'secret-identity-publish': 'publish',
  'secret-roster-publish': 'roster',
  'secret-identity-reset': 'reset',
  'secret-recovery-restore': 'restore',
}

/** "ok", "unanswered" or the server's refusal, which can't pass for success or for the person's own no. */
export function outcomeOf({ ok, refused = 'invalid' }: WriteResult): string {
  if (ok) return 'ok'
  return refused === 'ok' || refused === 'declined' ? 'invalid' : refused
}

/** The outcome of a write that the verified chain doesn't show. The server's "ok" alone is no answer. */
export const unprovenOutcome = (result: WriteResult): string => (result.ok ? 'unanswered' : outcomeOf(result))

/** The server said no. After a lost answer the write may still have landed. */
export const wasRefused = (result: WriteResult): boolean => !result.ok && result.refused !== 'unanswered'

/** Changes of the own chain go out one at a time, since a server may name only the kind of write in its answer. */
export class Writes extends Subject {
  #tail: Promise<unknown> = Promise.resolve()
  #count = 0

  /** Never rejects. */
  result(frame: SecretWriteFrame): Promise<WriteResult> {
    const { gen } = this.sync
    const op = OPS[frame.type]
    const ref = `w${++this.#count}`
    // The late answer to a write that was given up must not settle the next one.
    const answers = (result: WriteResult) => result.op === op && (result.ref ?? ref) === ref
    const written = this.#tail
      .then(() =>
        this.sync.live(gen) ? this.sync.replies.awaitReply({ ...frame, ref }, ['secret-result'], answers) : null,
      )
      .then((result): WriteResult => result ?? { type: 'secret-result', op, ok: false, refused: 'unanswered' })
    this.#tail = written
    return written
  }

  async publish(successor: SuccessorFrame): Promise<WriteResult> {
    const { gen, host, own } = this.sync
    const result = await this.result({ type: 'secret-roster-publish', ...successor })
    if (wasRefused(result) && gen && host.publishRefused && (await own.syncOn(gen))) {
      await guardedAnswer('releasing a refused roster', () => host.publishRefused?.(gen.userId))
    }
    return result
  }

  /** The vault signs one successor for each head, so one that was never answered must land or be refused first. */
  async flushHeld(gen: Generation): Promise<void> {
    const { sync } = this
    if (!sync.live(gen)) return
    const held = await guardedAnswer('reading the held roster', () => sync.host.heldNext?.(gen.userId))
    if (!held || !sync.live(gen)) return
    await this.publish(held)
    await sync.own.syncOn(gen)
  }

  /** Before the vault signs anything. False when the own chain couldn't be read, or the connection changed. */
  async prepare(gen: Generation): Promise<boolean> {
    if (!(await this.sync.own.syncOn(gen))) return false
    await this.flushHeld(gen)
    return this.sync.live(gen)
  }
}
