import { sameRecord } from '../rows.ts'
import type { SecretRow, Verdict } from '../state.ts'
import { Subject } from '../subject.ts'

/** Drawing a thread takes as long as opening some rows. By then, the newest have filled the pane. */
const BATCH_MS = 60

/** Brings verdicts into the threads. One applies only while its row still holds the record that was judged. */
export class Verdicts extends Subject {
  /** By peer, then by row id. */
  readonly #due = new Map<string, Map<string, { judged: SecretRow; verdict: Verdict }>>()
  #stopTimer: (() => void) | undefined

  add(peerId: string, judged: SecretRow, verdict: Verdict): void {
    this.#due.set(peerId, (this.#due.get(peerId) ?? new Map()).set(judged.id, { judged, verdict }))
    this.#stopTimer ??= this.dms.clock.after(BATCH_MS, () => this.publish())
  }

  publish(): void {
    this.#stopTimer?.()
    this.#stopTimer = undefined
    for (const [peerId, due] of this.#due) {
      this.#due.delete(peerId)
      this.dms.threads.changeRows(peerId, (row) => {
        const found = due.get(row.id)
        return found && sameRecord(found.judged, row) ? { ...row, ...found.verdict } : row
      })
    }
  }
}
