import type { MentionEntry } from '../../../shared/frames/index.ts'

interface Submit {
  text: string
  mentions: MentionEntry[]
  /** The server's reason, until the person saves again or cancels. */
  refusal?: string
}

const MAX_KEPT = 200

/** Outside the rows, since a refusal may come after its row has left the page. In memory only. */
const submits = new Map<string, Submit>()

export const forgetLastSubmits = (): void => submits.clear()

/** The last edit that this account sent for that message. */
export function lastSubmitOf(selfId: string, messageId: string) {
  const key = `${selfId} ${messageId}`
  return {
    get: () => submits.get(key),
    set(submit: Submit) {
      submits.delete(key)
      submits.set(key, submit)
      const [oldest] = submits.keys()
      if (oldest && submits.size > MAX_KEPT) submits.delete(oldest)
    },
    /** Does nothing for a message that was never edited here. */
    change(fields: Partial<Submit>) {
      const submit = submits.get(key)
      if (submit) submits.set(key, { ...submit, ...fields })
    },
  }
}
