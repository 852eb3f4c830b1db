import type { MentionEntry } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'

interface Submit {
  text: string
  mentions: MentionEntry[]
  /** The server's reason, until the person saves again or cancels. */
  refusal?: string
  /** The version that the refused words are meant to replace. Absent: the newest. */
  base?: number
  /** The version that they were written over when they were last sent. */
  sentOver?: number
}

const MAX_KEPT = 200

/**
 * By message id. Outside the rows, since a refusal may come after its row has left the page. In memory only, and forgotten
 * at the sign-out.
 */
const submits = new Map<string, Submit>()

export const forgetLastSubmits = (): void => submits.clear()

/** The last edit that was sent for that message. */
export function lastSubmitOf(messageId: string) {
  return {
    get: () => submits.get(messageId),
    set(submit: Submit) {
      submits.delete(messageId)
      submits.set(messageId, submit)
      const [oldest] = submits.keys()
      if (oldest && submits.size > MAX_KEPT) submits.delete(oldest)
    },
    /** Does nothing for a message that was never edited here. */
    change(fields: Partial<Submit>) {
      const submit = submits.get(messageId)
      if (submit) submits.set(messageId, { ...submit, ...fields })
    },
  }
}

/** Edits that a restart found waiting may still be refused. */
export function restoreLastSubmits(entries: readonly OutboxEntry[]): void {
  for (const { msg } of entries) {
    if (msg.type !== 'dm-edit' && msg.type !== 'group-edit' && msg.type !== 'channel-edit') continue
    const submit = lastSubmitOf(msg.messageId)
    if (!submit.get()) submit.set({ text: msg.newBody, mentions: msg.mentions ?? [] })
  }
}
