import type { SecretEnvelope } from '../../../../../shared/secret/message/types.ts'
import type { Generation } from '../core.ts'
import { headerOf } from '../rows.ts'
import { Subject } from '../subject.ts'
import { Turns } from '../turns.ts'

const TRIES = 2
const RETRY_AFTER_MS = 2000

export const isWithheld = ({ ct, ctLen }: SecretEnvelope): boolean => ct === '' && ctLen !== undefined

/** Large ciphertexts, which the server leaves out of a page. */
export class Ciphertexts extends Subject {
  /** A refusal names no version, so one message has one request at a time. */
  readonly #turns = new Turns()

  /** The whole envelope; null when the server no longer has that version. */
  async complete(
    gen: Generation,
    messageId: string,
    envelope: SecretEnvelope,
  ): Promise<SecretEnvelope | 'later' | null> {
    if (!isWithheld(envelope)) return envelope
    const editSeq = headerOf(envelope)?.editSeq
    if (editSeq === undefined) return null
    const fetched = await this.#turns.take(messageId, () => this.#fetchCt(gen, messageId, editSeq))
    return fetched === 'later' || fetched === null ? fetched : { ...envelope, ct: fetched.ct, ctLen: undefined }
  }

  async #fetchCt(gen: Generation, messageId: string, editSeq: number): Promise<{ ct: string } | 'later' | null> {
    const { dms } = this
    for (let tries = 1; tries <= TRIES && dms.live(gen); tries++) {
      const reply = await dms.replies.awaitReply(
        { type: 'secret-ct-req', messageId, editSeq },
        ['secret-ct', 'secret-ct-refused'],
        (frame) => frame.messageId === messageId && (frame.type !== 'secret-ct' || frame.editSeq === editSeq),
      )
      if (reply?.type === 'secret-ct') return reply
      if (reply?.reason === 'stale' || reply?.reason === 'gone') return null
      if (tries < TRIES && dms.live(gen)) await dms.sleep(RETRY_AFTER_MS)
    }
    return 'later'
  }
}
