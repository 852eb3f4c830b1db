import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import {
  type NewBelowSnapshot,
  rememberThreadScroll,
  type ScrollSlot,
  takeThreadScroll,
} from '../../../domains/navigation/index.ts'
import { useLatest, useStable } from '../../../ground/state/latest.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { captureAnchor } from './anchors.ts'
import { type ChatScrollOptions, createChatScroll } from './chat-scroll.ts'

interface Options extends ChatScrollOptions {
  contentRef: RefObject<HTMLElement | null>
  /** The rows are drawn. */
  ready: boolean
  memory: {
    slot: ScrollSlot
    key: string
    /** False for a thread that was opened to show a message. */
    restore: boolean
    newBelow(): NewBelowSnapshot
  }
}

/** Connects the scrolling to a thread's life: it lands once, follows what is drawn, and leaves its position behind. */
export function useChatScroll(options: Options) {
  const { scrollerRef, contentRef, ready, drawn, markerSelector, memory } = options
  const latest = useLatest(options)
  const chat = useOnce(() => createChatScroll(() => latest.current))
  const landed = useRef<{ onMarker: boolean; newBelow?: NewBelowSnapshot }>(null)

  // A marker that is placed after the thread opened is still landed on, unless the reader has scrolled away.
  useLayoutEffect(() => {
    const onMarker = markerSelector !== undefined
    if (!ready || landed.current?.onMarker) return
    if (landed.current) {
      landed.current.onMarker = onMarker
      if (onMarker && chat.isAtBottom()) chat.beginLanding(null)
      return
    }
    const saved = takeThreadScroll(memory.slot, memory.key)
    const restored = chat.beginLanding(memory.restore ? saved : null)
    landed.current = { onMarker, newBelow: restored ? saved?.newBelow : undefined }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the scroll reads the rows from the page
  useLayoutEffect(chat.onRowsChanged, [drawn.messages])

  useEffect(() => {
    if (!ready) return
    const observer = new ResizeObserver(chat.onResize)
    for (const element of [scrollerRef.current, contentRef.current]) if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [chat, ready, scrollerRef, contentRef])

  const leave = useStable(() => {
    if (!landed.current) return
    const anchor = scrollerRef.current && !chat.isAtBottom() ? captureAnchor(scrollerRef.current) : null
    rememberThreadScroll(memory.slot, anchor && { ...anchor, key: memory.key, newBelow: memory.newBelow() })
  })
  useLayoutEffect(() => leave, [leave])

  // Once the reader has sent or asked for the newest message, a marker that is placed later must not pull them up.
  const scrollToBottom = useStable(() => {
    if (landed.current) landed.current.onMarker = true
    chat.scrollToBottom()
  })

  return { ...chat, scrollToBottom, restoredNewBelow: () => landed.current?.newBelow }
}
