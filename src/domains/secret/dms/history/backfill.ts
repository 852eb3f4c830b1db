/*
 * Walks the account's stored messages page by page, has the rows turned into items for the current
 * head key and sends these in batches. `followHead` and `restart` start a run, one at a time per
 * connection; a restart asked for meanwhile is made up for when the run ends. The cursor outlives
 * a run, so a later one goes on after the last page that was passed on whole. Unanswered alerts
 * are looked up before each page and each batch, and they end the run.
 */
import type { CertifiedState } from '../../../../../bridge/secret-records.ts'
import type { ChatMessage } from '../../../../../shared/frames/index.ts'
import type { BackfillItem, SecretCursor } from '../../../../../shared/frames/secret.ts'
import { SECRET_BACKFILL_BATCH } from '../../../../../shared/secret/limits.ts'
import { guardedAnswer } from '../../../../ground/gateway/guarded.ts'
import { certifiedOf } from '../../identity/state.ts'
import type { Generation } from '../core.ts'
import { Subject } from '../subject.ts'
import { askHkContext } from '../vault.ts'
import { backfillItem, type GateHead } from './backfill-item.ts'

/**
 * A history of 25 pages takes three runs of 10, 10 and 5. The next `followHead` with an unchanged
 * head goes on from the kept cursor.
 */
const PAGES_PER_RUN = 10

/** Wraps older rows to the account's current history key, so that each of its devices can read them. */
export class Backfill extends Subject {
  #head = ''
  /** Where the last run stopped. */
  #cursor: SecretCursor | undefined
  #isDone = false
  /** The connection that a run is under way on. */
  #runsOn: Generation | null = null
  #isOwed = false

  followHead({ aikPub, epoch }: CertifiedState): void {
    const head = `${aikPub}:${epoch}`
    const hasMoved = head !== this.#head
    this.#head = head
    if (hasMoved) this.restart()
    else void this.#start()
  }

  /** There may be rows to wrap that there weren't before. */
  restart(): void {
    this.#isDone = false
    this.#isOwed = true
    void this.#start()
  }

  async #start(): Promise<void> {
    const { dms } = this
    const { gen } = dms
    // Compared with the present connection, so a run that still hangs on an old one doesn't block
    // a new run.
    if (!gen || this.#isDone || this.#runsOn === gen) return
    const { state } = dms.identity
    const vault = certifiedOf(state)
    if (!state.enabled || !state.claimed || !state.ownSettled || !vault?.headHkId || vault.disowned) return

    this.#runsOn = gen
    this.#isOwed = false
    const head = { aikPub: vault.aikPub, epoch: vault.epoch, hkId: vault.headHkId }
    await guardedAnswer('passing on the history', () => this.#run(gen, head))
    // By now `#runsOn` may name the run of the next connection, so it is left alone.
    if (!dms.live(gen)) return
    this.#runsOn = null
    // The run may have set `#isDone` after the restart was asked for, so the flag has to be reset
    // once more.
    if (this.#isOwed) this.restart()
  }

  async #run(gen: Generation, head: GateHead): Promise<void> {
    const { dms } = this
    const hks = await askHkContext(dms.host, gen.userId)
    if (!hks?.held.includes(head.hkId)) return
    for (let pages = 0; pages < PAGES_PER_RUN && (await this.#mayGoOn(gen)); pages++) {
      const cursor = this.#cursor
      const request = { type: 'secret-backfill-page-req', ...(cursor !== undefined && { cursor }) } as const
      const page = await dms.replies.awaitReply(request, ['secret-backfill-page'])
      // The cursor moves only past a page that was passed on whole. Otherwise the next run asks
      // for the same page again.
      if (!page || page.refused || !(await this.#passOn(gen, head, page.rows)) || !dms.live(gen)) return
      this.#cursor = page.cursor
      this.#isDone = page.cursor === undefined
      if (this.#isDone) return
    }
  }

  /** False when the page must be offered again. */
  async #passOn(gen: Generation, head: GateHead, rows: readonly ChatMessage[]): Promise<boolean> {
    const { dms } = this
    const items: BackfillItem[] = []
    let isWhole = true
    for (const record of rows) {
      if (!dms.live(gen)) return false
      const item = await backfillItem(dms, gen, head, record)
      if (item === 'later') isWhole = false
      else if (item) items.push(item)
      await dms.deps.yieldEvery?.()
    }
    while (items.length > 0) {
      if (!(await this.#mayGoOn(gen))) return false
      const batch = { type: 'secret-hk-backfill', items: items.splice(0, SECRET_BACKFILL_BATCH) } as const
      const result = await dms.replies.awaitReply(batch, ['secret-hk-backfill-result'])
      // Only a missing answer or a rate limit brings the page back. An item refused for another
      // reason doesn't.
      if (!result || result.refused.some(({ reason }) => reason === 'rate-limited')) isWhole = false
    }
    return isWhole
  }

  /** Not while the person has an alert or a new device to answer for, nor when the vault can't say. */
  async #mayGoOn(gen: Generation): Promise<boolean> {
    const { host } = this.dms
    const unanswered = await guardedAnswer('reading the unanswered alerts', () =>
      Promise.all([host.b2Alerts?.(gen.userId), host.unansweredAdded?.(gen.userId)]),
    )
    // No answer yields undefined, which isn't `true`, so the run stops. A host without one of the
    // lookups gives an undefined list, which counts as empty.
    return this.dms.live(gen) && unanswered?.every((list) => !list?.length) === true
  }
}
