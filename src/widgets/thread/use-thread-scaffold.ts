import { useEffect, useRef, useState } from 'react'
import type { ChatMessage, SendExtra } from '../../../shared/frames/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { useTypeToFocus } from '../../ground/ui/overlay/index.ts'
import { isEditable, snippetOf, type ThreadAuthor } from '../messages/index.ts'
import type { ReplyTarget } from './ReplyBar.tsx'
import { type ChatScrollOptions, type ScrollReport, useChatScroll } from './use-chat-scroll.ts'
import type { DrawnHistory } from './use-drawn-history.ts'
import { useJump } from './use-jump.ts'
import { useNewMessagesBelow } from './use-new-messages-below.ts'

interface ScaffoldOptions extends Pick<ChatScrollOptions, 'ready' | 'rows' | 'markerSelector'> {
  selfId: string
  draftKey: string
  history: DrawnHistory
  /** A message that the host wants shown; it forgets it at `onLanded`. */
  landOnId?: string
  onLanded(): void
  onScrollUpdate?(report: ScrollReport): void
  resolveAuthor(userId: string): ThreadAuthor
  onSend(body: string, extra?: SendExtra): void
}

export type ThreadScaffold = ReturnType<typeof useThreadScaffold>

/** The state that every kind of thread has. Not the draft's text: a key press must redraw only the composer. */
export function useThreadScaffold(options: ScaffoldOptions) {
  const { selfId, draftKey, history, ready, landOnId } = options
  const { messages, hasMoreNewer, onReturnToPresent } = history
  const rootRef = useRef<HTMLElement>(null)
  const scrollerRef = useRef<HTMLElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const composerFocusRef = useRef<() => void>(null)
  const focusComposer = useStable(() => composerFocusRef.current?.())
  useTypeToFocus({ rootRef, focusComposer })

  const chat = useChatScroll({
    ...options,
    ...history,
    scrollerRef,
    contentRef,
    onScrollUpdate(report) {
      if (report.atBottom) newBelow.clear()
      history.setFollowing(report.atBottom)
      options.onScrollUpdate?.(report)
    },
  })
  const newBelow = useNewMessagesBelow({ messages, selfId, parked: hasMoreNewer, isAtBottom: chat.isAtBottom })
  const { jumpToMessage, cancelJump } = useJump({
    chat,
    loadAround: history.loadAround,
    cancelLoad: history.onCancelJump,
  })
  const reply = useReplyTo(options.resolveAuthor, focusComposer)
  const editing = useInlineEditing(() => messages.findLast((message) => isEditable(message, selfId)), focusComposer)

  const onLanded = useStable(options.onLanded)
  useEffect(() => {
    if (landOnId === undefined) return
    jumpToMessage(landOnId)
    onLanded()
  }, [landOnId, jumpToMessage, onLanded])

  function showNewest() {
    cancelJump()
    chat.scrollToBottom()
  }

  return {
    rootRef,
    scrollerRef,
    contentRef,
    composerFocusRef,
    draftKey,
    ready,
    chat,
    jumpToMessage,
    ...reply,
    ...editing,
    newBelow: newBelow.count,
    hasMoreNewer: hasMoreNewer && onReturnToPresent !== undefined,
    /** For the pills, which go when pressed and would take the focus with them. */
    returnToPresent() {
      showNewest()
      if (hasMoreNewer) onReturnToPresent?.()
      focusComposer()
    },
    send(body: string) {
      options.onSend(body, reply.replyingTo ? { replyToId: reply.replyingTo.id } : undefined)
      reply.cancelReply()
      showNewest()
    },
  }
}

function useReplyTo(resolveAuthor: ScaffoldOptions['resolveAuthor'], focusComposer: () => void) {
  const [replyingTo, setReplyingTo] = useState<ReplyTarget | null>(null)
  return {
    replyingTo,
    handleReply: useStable(({ id, fromUserId, body }: ChatMessage) => {
      setReplyingTo({ id, authorName: resolveAuthor(fromUserId).name, snippet: snippetOf(body) })
      focusComposer()
    }),
    cancelReply() {
      setReplyingTo(null)
      focusComposer()
    },
  }
}

/** One message at a time. */
function useInlineEditing(lastEditable: () => ChatMessage | undefined, focusComposer: () => void) {
  const [editingId, setEditingId] = useState<string>()
  return {
    editingId,
    setMessageEditing: useStable((messageId: string, editing: boolean) => {
      if (editing) return setEditingId(messageId)
      if (editingId === messageId) setEditingId(undefined)
      focusComposer()
    }),
    editLast() {
      const last = lastEditable()
      if (last) setEditingId(last.id)
      return last !== undefined
    },
  }
}
