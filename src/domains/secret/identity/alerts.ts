import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import { Subject } from './subject.ts'

/** The vault's unanswered alerts about the own account, and its nudge to make a recovery key. */
export class Alerts extends Subject {
  #reads = 0
  #revision = 0

  nextRevision(): number {
    return ++this.#revision
  }

  /** Of overlapping reads only the last one counts. */
  async refresh(): Promise<void> {
    const { gen, host } = this.sync
    if (!gen || !host.b2Alerts) return
    const read = ++this.#reads
    const b2Alerts = await guardedAnswer('reading secret-chat alerts', () => host.b2Alerts?.(gen.userId))
    const nudge = await guardedAnswer('reading the recovery nudge', () => host.nudge?.(gen.userId))
    if (!b2Alerts || !this.sync.live(gen) || read !== this.#reads) return
    this.sync.set({ b2Alerts, nudge: nudge?.kind ?? null, alertsRevision: this.nextRevision() })
  }

  /** Runs a verb that changes the alerts, if the host has it, and shows what the vault holds afterwards. */
  async change(verb: (userId: string) => Promise<unknown> | undefined): Promise<void> {
    const { gen } = this.sync
    const changing = gen && verb(gen.userId)
    if (!changing) return
    await guardedAnswer('changing a secret-chat alert', () => changing)
    await this.refresh()
  }

  async answerKeysChanged(yes: boolean, aikPub?: string): Promise<void> {
    const { gen, host } = this.sync
    if (!gen || !host.answerKeysChanged) return
    await host.answerKeysChanged(gen.userId, yes, aikPub)
    await this.sync.readReport(gen)
    await this.refresh()
  }
}
