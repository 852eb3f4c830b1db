import type { PublicAudit } from '../../../../../shared/secret/message/head-audit.ts'
import type { OpenedMessage } from '../../../../../shared/secret/message/open-message.ts'
import type { SecretEnvelope } from '../../../../../shared/secret/message/types.ts'
import { guardedAnswer } from '../../../../ground/gateway/guarded.ts'
import type { Generation } from '../core.ts'
import { rowTime, sameRecord, unopened } from '../rows.ts'
import { ownSigns } from '../standing.ts'
import type { SecretRow, SecretRowView } from '../state.ts'
import { Subject } from '../subject.ts'
import { Turns } from '../turns.ts'
import { askHkContext, askMessageContext, loadCryptography, type ThreadContext, threadContext } from '../vault.ts'
import { isWithheld } from './ciphertexts.ts'
import { Verdicts } from './verdicts.ts'
import { Versions } from './versions.ts'

/** Some rows of one thread, judged one after the other. */
interface Run {
  gen: Generation
  peerId: string
  /** Rows that are opened again after a chain fetch. Other rows don't wait for them. */
  followUps: Promise<unknown>[]
  /** The rows that are judged first. */
  before?: Promise<unknown>
}

/** The chain fetches that one envelope of one row has asked for: one of each at most. */
type Fetches = Partial<Record<'sender' | 'own', 'asked' | 'landed'>>

/** While a row is decrypted, the vault already looks for the keys of the next ones. */
const OPEN_AT_ONCE = 4

const WAITS_ON_PIN: readonly SecretRowView['state'][] = ['opening', 'stale', 'pending']
const WAITS_ON_KEY: readonly SecretRowView['state'][] = ['no-key', 'not-for-device']

/** Verifies and decrypts the rows of all threads, and judges them in their order. */
export class Opening extends Subject {
  /** The rows that arrived live and were new to this device. */
  readonly liveRows = new Set<string>()
  readonly #turns = new Turns()
  readonly #versions = new Versions()
  readonly #verdicts = new Verdicts(this.dms)
  /** By row id: the record that was last judged "ok". */
  readonly #judged = new Map<string, SecretRow>()
  /** By row id and envelope digest. */
  readonly #fetches = new Map<string, Fetches>()
  /** The rows whose signer was unknown even after a fetch. */
  readonly #unknownAfterFetch = new Set<string>()
  /** The rows of a run share it, until a pin or a key changes. */
  #context: Promise<ThreadContext | null> | undefined

  /** Resolves when the rows are judged, after the chain fetches that they needed. Never rejects. */
  openRows(peerId: string, ids: readonly string[]): Promise<void> {
    return this.#enqueue(peerId, () => ids)
  }

  forgetContext(): void {
    this.#context = undefined
  }

  reopenWaiting(): void {
    this.#reopen(
      ({ id, secretRow: { state } }) =>
        WAITS_ON_PIN.includes(state) || (state === 'unknown-device' && this.#unknownAfterFetch.has(id)),
    )
  }

  reopenNoKey(): void {
    this.forgetContext()
    this.#reopen(({ secretRow }) => WAITS_ON_KEY.includes(secretRow.state))
  }

  judgeAgain(peerId: string): void {
    const { threads } = this.dms
    if (threads.of(peerId).earlier.length > 0) threads.set(peerId, { earlier: [] })
    void this.#enqueue(peerId, (rows) => {
      for (const { id } of rows) this.#judged.delete(id)
      return rows.map(({ id }) => id).reverse()
    })
  }

  #reopen(waits: (row: SecretRow) => boolean): void {
    for (const peerId of Object.keys(this.dms.state.byPeer)) {
      void this.#enqueue(peerId, (rows) => rows.filter(waits).map(({ id }) => id))
    }
  }

  /** `pick` is called at the run's turn, so it also sees the row that was being opened when the run was asked. */
  async #enqueue(peerId: string, pick: (rows: readonly SecretRow[]) => readonly string[]): Promise<void> {
    const { dms } = this
    if (!dms.gen) return
    const run: Run = { gen: dms.gen, peerId, followUps: [] }
    await this.#turns.take('', async () => {
      this.forgetContext()
      const rows: Promise<unknown>[] = []
      for (const id of pick(dms.threads.of(peerId).messages)) {
        if (!dms.live(run.gen)) break
        const before = rows.at(-1)
        const row = guardedAnswer('opening a secret message', () => this.#open({ ...run, before }, id))
        rows.push(Promise.all([before, row]))
        await rows.at(-OPEN_AT_ONCE)
        await dms.deps.yieldEvery?.()
      }
      await rows.at(-1)
      this.#verdicts.publish()
    })
    await Promise.all(run.followUps)
  }

  async #open(run: Run, id: string): Promise<void> {
    const row = this.dms.threads.row(run.peerId, id)
    if (!row?.envelope) return
    if (isWithheld(row.envelope)) return this.#fetchAndOpen(run, row, row.envelope)
    const judged = this.#judged.get(id)
    if (row.secretRow.state === 'ok' && judged && sameRecord(judged, row)) return
    this.#judged.delete(id)
    return this.#judge(run, row, row.envelope)
  }

  async #fetchAndOpen(run: Run, row: SecretRow, withheld: SecretEnvelope): Promise<void> {
    const { dms } = this
    const envelope = await dms.ciphertexts.complete(run.gen, row.id, withheld)
    if (!dms.live(run.gen)) return
    if (envelope === 'later' || !envelope) {
      return this.#verdicts.add(run.peerId, row, unopened(envelope ? 'no-key' : 'stale'))
    }
    dms.threads.changeRows(run.peerId, (held) =>
      held.id === row.id && sameRecord(held, row) ? { ...held, envelope } : held,
    )
    return this.#open(run, row.id)
  }

  async #askContext({ gen: { userId }, peerId }: Run): Promise<ThreadContext | null> {
    const { host } = this.dms
    const [pins, hks] = await Promise.all([askMessageContext(host, userId, peerId), askHkContext(host, userId)])
    return pins && threadContext(host, { myUserId: userId, peerId }, pins, hks)
  }

  async #judge(run: Run, row: SecretRow, envelope: SecretEnvelope): Promise<void> {
    this.#context ??= this.#askContext(run)
    const [context, { envelopeDigest, openMessage }] = await Promise.all([this.#context, loadCryptography()])
    if (!this.dms.live(run.gen)) return
    if (!context) return this.#verdicts.add(run.peerId, row, unopened('no-key'))

    const digest = envelopeDigest(envelope)
    const fetches = this.#fetches.get(`${row.id}\0${digest}`) ?? {}
    const fetched = fetches.sender === 'landed'
    const known = { fetched, ownFetched: fetches.own === 'landed', rowIsNew: this.liveRows.has(row.id) }
    const result = await openMessage(envelope, { ...context, ...known, rowAt: rowTime(row) })
    await run.before
    if (!this.dms.live(run.gen)) return

    const refetch = (which: keyof Fetches, userId: string) => {
      if (fetches[which]) return
      fetches[which] = 'asked'
      this.#fetches.set(`${row.id}\0${digest}`, fetches)
      run.followUps.push(
        this.#openAfterFetch(run, row.id, userId, () => {
          fetches[which] = 'landed'
          // Only this answer can change what a row says that has been opened.
          if (which === 'own') this.#judged.delete(row.id)
        }),
      )
    }
    if (result.audit) this.#headAudit(run, envelope, result.audit)
    if (result.audit?.ownFetch) refetch('own', run.gen.userId)
    if (result.ok) return this.#take(run, row, result, digest, context)

    const { reason, header } = result
    this.#verdicts.add(run.peerId, row, unopened(reason, header))
    if (reason === 'unknown-device' && fetched) this.#unknownAfterFetch.add(row.id)
    if (header && (reason === 'stale' || reason === 'unknown-device')) refetch('sender', header.from.userId)
  }

  async #openAfterFetch({ gen, peerId }: Run, id: string, userId: string, noteLanded: () => void): Promise<void> {
    const landed = await this.dms.chains.fetchChain(userId)
    if (!this.dms.live(gen)) return
    await this.#enqueue(peerId, () => {
      if (landed) noteLanded()
      return [id]
    })
  }

  #take({ gen, peerId }: Run, row: SecretRow, opened: OpenedMessage, digest: string, { mySdId }: ThreadContext): void {
    const { dms } = this
    const { verdict, isTaken } = this.#versions.judge(row, opened, digest)
    this.#verdicts.add(peerId, row, verdict)
    if (!isTaken) return

    const { from, uuid, editSeq } = opened.header
    const isMine = from.userId === gen.userId
    const isWarned = opened.warnings.length > 0
    this.#judged.set(row.id, row)
    if (isMine && from.sdId === mySdId && !isWarned && ownSigns(dms.identity.state.vault)) dms.queue.dropLanded(uuid)
    dms.edits.landed(row.id, editSeq)
    dms.forwarding.note(peerId, { isMine, isWarned, uuid, at: rowTime(row), allow: opened.payload.allowForwardOut })
  }

  /** The vault checks the evidence of a split view itself. */
  #headAudit({ gen, peerId }: Run, { header, ct, sig }: SecretEnvelope, { alerts, taintPeer }: PublicAudit): void {
    const { host, identity } = this.dms
    for (const alert of alerts) void guardedAnswer('noting an alert', () => identity.noteHeadAlert(alert, peerId))
    if (!taintPeer) return
    void guardedAnswer('noting a split view', async () => {
      const pin = await host.noteSplitView(gen.userId, peerId, { header, ct, sig })
      if (pin && this.dms.live(gen)) await identity.fetchContact(peerId)
    })
  }
}
