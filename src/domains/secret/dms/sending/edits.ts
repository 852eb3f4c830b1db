import type { ServerFrameOf } from '../../../../../shared/frames/index.ts'
import { SECRET_SENT_AT_SKEW_MS } from '../../../../../shared/secret/limits.ts'
import { filterKept } from '../../../../ground/chat/identity.ts'
import { headerOf } from '../rows.ts'
import { frameHold, isBlocking, undoesChoice } from '../standing.ts'
import { extraOf, type RefusedEdit, type SealRefusal, type SecretHeldEdit } from '../state.ts'
import { Subject } from '../subject.ts'
import { Turns } from '../turns.ts'
import { sealFor } from './seal.ts'

const numberOf = (edit: SecretHeldEdit | undefined) => headerOf(edit?.frame)?.editSeq ?? 0

/** Edits wait here until the server echoes them. The seals of one message take turns, so the last edit wins. */
export class Edits extends Subject {
  /** By message id, like the two below. */
  readonly #held = new Map<string, SecretHeldEdit>()
  /** The highest edit number that this device signed: no number is signed twice. */
  readonly #taken = new Map<string, number>()
  /** The numbers that were written on this connection and have no answer yet. A refusal names none. */
  readonly #written = new Map<string, number[]>()
  readonly #resealing = new Set<string>()
  readonly #turns = new Turns()

  get held(): SecretHeldEdit[] {
    return [...this.#held.values()]
  }

  edit(peerId: string, messageId: string, text: string): Promise<SealRefusal | null> {
    return this.#turns.take(messageId, async () => {
      await this.dms.chains.refreshBeforeSeal(peerId)
      const view = this.dms.threads.row(peerId, messageId)?.secretRow
      if (view?.state !== 'ok' || view.fromUserId !== this.dms.gen?.userId || !view.uuid) return 'failed'
      const sealed = await this.#seal(messageId, view.uuid, { peerId, text, extra: extraOf(view) })
      if (typeof sealed === 'string') return sealed
      this.#hold(sealed)
      return null
    })
  }

  /** An edit that was made since the start is newer than the stored one. */
  restore(edits: readonly SecretHeldEdit[]): void {
    for (const edit of edits) if (!this.#held.has(edit.frame.messageId)) this.#held.set(edit.frame.messageId, edit)
  }

  clear(): void {
    this.#held.clear()
  }

  forget(messageId: string): void {
    this.#written.delete(messageId)
    if (this.#held.delete(messageId)) this.dms.outbox.save()
  }

  /** The server holds that version of the message. */
  landed(messageId: string, editSeq: number): void {
    const held = this.#held.get(messageId)
    if (!held) return
    const unanswered = this.#written.get(messageId)?.filter((written) => written > editSeq)
    this.#written.set(messageId, unanswered ?? [])
    if (editSeq >= numberOf(held)) this.forget(messageId)
  }

  onRejected({ messageId, reason }: ServerFrameOf<'message-edit-rejected'>): void {
    const { dms } = this
    const held = this.#held.get(messageId)
    if (!held || this.#written.get(messageId)?.shift() !== numberOf(held)) return
    const { peerId, text, frame } = held
    this.forget(messageId)
    // A server may refuse the repeat of an edit whose echo was lost.
    if (dms.threads.row(peerId, messageId)?.envelope?.header === frame.header) return
    dms.set({ refusedEdits: [...dms.state.refusedEdits, { messageId, peerId, text, reason }] })
    if (reason === 'secret-held') dms.chains.noteOutdated(peerId)
  }

  takeRefused(peerId: string): RefusedEdit[] {
    const { refusedEdits } = this.dms.state
    this.dms.set({ refusedEdits: filterKept(refusedEdits, (edit) => edit.peerId !== peerId) })
    return refusedEdits.filter((edit) => edit.peerId === peerId)
  }

  markUnwritten(): void {
    this.#written.clear()
  }

  /** What was not written on this connection. */
  due(): SecretHeldEdit[] {
    return this.held.filter((edit) => !this.#written.get(edit.frame.messageId)?.includes(numberOf(edit)))
  }

  flush(): void {
    const { dms } = this
    if (!dms.isReady) return
    for (const edit of this.due()) {
      const { messageId } = edit.frame
      const hold = frameHold(dms, edit)
      if (hold === 'secret-held' || (hold === null && this.#isOutdated(edit))) void this.#reseal(edit)
      else if (hold === null && dms.send(edit.frame)) {
        this.#written.set(messageId, [...(this.#written.get(messageId) ?? []), numberOf(edit)])
      }
    }
  }

  /** Receivers would flag its time for good, or it would undo a later choice about forwarding. */
  #isOutdated(edit: SecretHeldEdit): boolean {
    const sealedAt = headerOf(edit.frame)?.sentAt ?? 0
    return this.dms.clock.now() - sealedAt > SECRET_SENT_AT_SKEW_MS || undoesChoice(this.dms, edit)
  }

  #hold(edit: SecretHeldEdit): void {
    this.#held.set(edit.frame.messageId, edit)
    this.dms.outbox.save()
    this.flush()
  }

  /** An outdated edit is neither sent as it was nor dropped. If its seal is refused, it waits for the next change. */
  async #reseal(edit: SecretHeldEdit): Promise<void> {
    const { messageId } = edit.frame
    const uuid = headerOf(edit.frame)?.uuid
    if (!uuid || this.#resealing.has(messageId)) return
    this.#resealing.add(messageId)
    await this.#turns.take(messageId, async () => {
      const isCurrent = () => this.#held.get(messageId) === edit
      const sealed = isCurrent() && (await this.#seal(messageId, uuid, edit))
      if (typeof sealed === 'object' && isCurrent()) this.#hold(sealed)
      this.#resealing.delete(messageId)
    })
  }

  async #seal(messageId: string, uuid: string, { peerId, text, extra }: Omit<SecretHeldEdit, 'frame'>) {
    const { dms } = this
    const block = dms.sendBlock(peerId)
    if (isBlocking(block)) return block
    if (!dms.gen) return 'failed'
    const shown = dms.threads.row(peerId, messageId)?.secretRow
    const numbers = [shown?.state === 'ok' ? shown.editSeq : 0, numberOf(this.#held.get(messageId))]
    const editSeq = Math.max(this.#taken.get(messageId) ?? 0, ...numbers.map((number) => number ?? 0)) + 1
    this.#taken.set(messageId, editSeq)

    const allowsOut = dms.threads.of(peerId).myAllowsOut
    const payload = { text, allowForwardOut: allowsOut, ...extra }
    const sealed = await sealFor(dms, dms.gen, peerId, { kind: 'edit', uuid, editSeq, payload })
    if (typeof sealed === 'string') return 'failed'
    const frame = { type: 'secret-dm-edit', messageId, ...sealed } as const
    return { peerId, text, extra, allowsOut, frame } satisfies SecretHeldEdit
  }
}
