import { useEffect, useLayoutEffect, useRef } from 'react'
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import {
  peekThreadScroll,
  recordThreadPosition,
  registerThreadPosition,
  type ScrollSlot,
  TAIL_ANCHOR,
} from '../../../domains/navigation/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { captureAnchor, topIn } from './anchors.ts'
import { MARKER_MARGIN_PX } from './chat-scroll.ts'
import { useChatScroll } from './use-chat-scroll.ts'
import { type ThreadHistory, useDrawnHistory } from './use-drawn-history.ts'
import { useJump } from './use-jump.ts'
import { useNewMessagesBelow } from './use-new-messages-below.ts'

export interface ScrollReport {
  /** Near enough to the newest message for the view to follow it. */
  atBottom: boolean
  /** Scrolled to the very end: the stricter test, for actions that can't be undone. */
  atTail: boolean
  /** The unread marker lies above the view. */
  markerAbove: boolean
}

export interface PositionOptions {
  /** "dm:<userId>", "sdm:<userId>", "group:<groupId>" or "chan:<channelId>". It stays for the thread's life. */
  conversationRef: string
  history: ThreadHistory
  /** The view has rows to draw. */
  ready: boolean
  /** Only the "home" slot, which is the default, takes part in Back. */
  scrollSlot?: ScrollSlot
  /** The first unread message, and the divider that the view draws above it. */
  marker?: { id: string; selector: string }
  /** A message that the host wants shown; the host clears it at `onLanded`. */
  landOnId?: string
  onLanded?(): void
  onScrollUpdate?(report: ScrollReport): void
}

/** Where a thread stands: the drawn messages, scrolling, jumps, the count of new messages and the way back. */
export function useThreadPosition(
  options: PositionOptions,
  editingId: string | undefined,
  isOwnMessage: (message: ChatMessage) => boolean,
) {
  const { conversationRef, history, ready, scrollSlot = 'home', marker, landOnId } = options
  const scrollerRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const restore = useOnce(() => landOnId === undefined)
  const openOnId = useOnce(() => landOnId ?? peekThreadScroll(scrollSlot, conversationRef)?.anchorId)
  // The window is worked out before the scroll exists, and asks it only from the second draw on.
  const following = useRef((): boolean => true)

  const drawn = useDrawnHistory(history, {
    openOnIds: [openOnId],
    markerId: marker?.id,
    keptId: editingId,
    isFollowing: following.current,
  })

  function markerIsAbove() {
    const scroller = scrollerRef.current
    if (!marker || !scroller) return false
    const divider = scroller.querySelector(marker.selector)
    return divider ? topIn(scroller, divider) < 0 : drawn.isBefore(marker.id)
  }

  const chat = useChatScroll({
    scrollerRef,
    contentRef,
    ready,
    drawn,
    markerSelector: marker?.selector,
    memory: { slot: scrollSlot, key: conversationRef, restore, newBelow: () => newBelow.snapshot() },
    onScrollUpdate(atBottom, atTail) {
      if (atBottom) newBelow.clear()
      options.onScrollUpdate?.({ atBottom, atTail, markerAbove: markerIsAbove() })
    },
  })
  following.current = chat.isAtBottom

  const newBelow: ReturnType<typeof useNewMessagesBelow> = useNewMessagesBelow({
    messages: history.messages,
    ready,
    parked: history.hasMoreNewer,
    isOwnMessage,
    isAtBottom: chat.isAtBottom,
    resumeFrom: chat.restoredNewBelow,
  })
  const { jumpToMessage: showMessage, cancelJump } = useJump(history, drawn, chat)

  const showNewest = useStable(() => {
    cancelJump()
    drawn.showNewest()
    chat.scrollToBottom()
    newBelow.clear()
  })

  const returnToPresent = useStable(() => {
    showNewest()
    if (history.hasMoreNewer) history.onReturnToPresent?.()
  })

  const jumpToMessage = useStable((messageId: string) => {
    const scroller = scrollerRef.current
    const left = scroller && (drawn.hasMoreNewer || !chat.isAtBottom()) ? captureAnchor(scroller) : null
    if (scrollSlot === 'home') {
      recordThreadPosition(conversationRef, left?.anchorId ?? TAIL_ANCHOR, Math.min(0, left?.offset ?? 0))
    }
    showMessage(messageId)
  })

  useEffect(() => {
    if (scrollSlot !== 'home') return
    return registerThreadPosition(conversationRef, (anchor, offset) => {
      if (anchor === TAIL_ANCHOR) returnToPresent()
      else showMessage(anchor, { block: 'start', offset, onFail: returnToPresent })
    })
  }, [scrollSlot, conversationRef, returnToPresent, showMessage])

  useLandOn(options, showMessage, jumpToMessage)

  return {
    scrollerRef,
    contentRef,
    drawn,
    chat,
    newBelow: newBelow.count,
    /** The newest message isn't drawn, and there is a way to it. */
    hasMoreNewer: history.hasMoreNewer ? history.onReturnToPresent !== undefined : drawn.endsEarly,
    showNewest,
    returnToPresent,
    /** Leaves a position for Back, which `showMessage` doesn't. */
    jumpToMessage,
    showMessage,
    jumpToMarker() {
      if (!marker) return
      showMessage(marker.id, { selector: marker.selector, block: 'start', offset: MARKER_MARGIN_PX, quiet: true })
    },
  }
}

type Jump = (messageId: string) => void

/** A thread that was opened for the message has no position to go back to. */
function useLandOn({ landOnId, onLanded }: PositionOptions, atOpening: Jump, whileOpen: Jump) {
  const last = useRef<{ id?: string }>(null)
  useLayoutEffect(() => {
    const before = last.current
    last.current = { id: landOnId }
    if (landOnId === undefined || landOnId === before?.id) return
    if (before) whileOpen(landOnId)
    else atOpening(landOnId)
    onLanded?.()
  })
}
