import { useEffect, useState } from 'react'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { readDraft } from '../../domains/drafts/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'
import { needsBotMark, type ResolveAuthor, snippetOf } from '../messages/index.ts'

export interface ReplyTarget {
  id: string
  authorName: string
  authorIsBot: boolean
  snippet: string
}

export type ReplyTo = ReturnType<typeof useReplyTo>

/** By draft key, what the words in the draft answer, for when the person comes back to them. Without words it is over. */
const begunReplies = new Map<string, ReplyTarget>()
forgetAtSignOut(() => begunReplies.clear())

/** Without `draftKey`, a reply ends with its thread. */
export function useReplyTo(draftKey: string | null, resolveAuthor: ResolveAuthor, focusComposer: () => void) {
  const [replyingTo, setReplyingTo] = useState(
    () => (draftKey && readDraft(draftKey) && begunReplies.get(draftKey)) || null,
  )
  useEffect(() => {
    if (draftKey === null) return
    if (replyingTo) begunReplies.set(draftKey, replyingTo)
    else begunReplies.delete(draftKey)
  }, [draftKey, replyingTo])

  return {
    replyingTo,
    handleReply: useStable(({ id, fromUserId, fromKind, body }: ChatMessage) => {
      const author = resolveAuthor(fromUserId, fromKind)
      setReplyingTo({ id, authorName: author.name, authorIsBot: needsBotMark(author), snippet: snippetOf(body) })
      focusComposer()
    }),
    cancelReply() {
      setReplyingTo(null)
      focusComposer()
    },
    /** Clears the target for a send. */
    takeReply() {
      setReplyingTo(null)
      return replyingTo
    },
    /** Hands back the target of a send that failed, unless another reply was begun meanwhile. */
    restoreReply: (target: ReplyTarget | null) => setReplyingTo((begun) => begun ?? target),
  }
}
