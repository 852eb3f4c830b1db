import { useEffect, useState } from 'react'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { readDraft } from '../../domains/drafts/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'
import { needsBotMark, type ResolveAuthor, snippetOf } from '../messages/index.ts'
import type { ThreadHistory } from './scroll/use-drawn-history.ts'

export interface ReplyTarget {
  id: string
  ts: number
  authorName: string
  authorIsBot: boolean
  snippet: string
}

export type ReplyTo = ReturnType<typeof useReplyTo>

/** By draft key, what the words in the draft answer, for when the person comes back to them. Without words it is over. */
const begunReplies = new Map<string, ReplyTarget>()
forgetAtSignOut(() => begunReplies.clear())

type History = Pick<ThreadHistory, 'messages' | 'hasMore' | 'hasMoreNewer'>

/** The messages around its time are held, and it isn't among them. */
function isDeleted({ id, ts }: ReplyTarget, { messages, hasMore, hasMoreNewer }: History): boolean {
  const [oldest, newest] = [messages[0], messages.at(-1)]
  if (!oldest || !newest) return false
  const isCovered = (!hasMore || oldest.ts < ts) && (!hasMoreNewer || ts < newest.ts)
  return isCovered && !messages.some((message) => message.id === id)
}

/** Without `draftKey`, a reply ends with its thread. */
export function useReplyTo(
  draftKey: string | null,
  history: History,
  resolveAuthor: ResolveAuthor,
  focusComposer: () => void,
) {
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
    isOriginalDeleted: replyingTo !== null && isDeleted(replyingTo, history),
    handleReply: useStable(({ id, ts, fromUserId, fromKind, body }: ChatMessage) => {
      const author = resolveAuthor(fromUserId, fromKind)
      setReplyingTo({ id, ts, authorName: author.name, authorIsBot: needsBotMark(author), snippet: snippetOf(body) })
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
