import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { useLatest } from '../../ground/state/latest.ts'
import { useOnce } from '../../ground/state/store.ts'

const NEAR_BOTTOM_PX = 150
const AT_TAIL_PX = 4
const PAGE_TRIGGER_PX = 200
const MARKER_MARGIN_PX = 8

export interface ScrollReport {
  scroller: HTMLElement
  /** Near enough to the newest message for the view to follow it. */
  atBottom: boolean
  /** At the very end, for what can't be undone. */
  atTail: boolean
}

export interface ChatScrollOptions {
  scrollerRef: RefObject<HTMLElement | null>
  contentRef: RefObject<HTMLElement | null>
  /** The rows are drawn. */
  ready: boolean
  /** A new value whenever the rows change. */
  rows: unknown
  hasMore: boolean
  hasMoreNewer: boolean
  /** Both may be called again before their page has come. */
  onLoadOlder(): void
  onLoadNewer(): void
  /** What to open on in place of the bottom. */
  markerSelector?: string
  onScrollUpdate(report: ScrollReport): void
}

export type ChatScroll = ReturnType<typeof createChatScroll>

/**
 * Keeps a thread's position meaningful: it lands, follows the tail and pages. Rows that grow or go above the view
 * are left to the browser's scroll anchoring. None of this is drawn state, so scrolling redraws nothing.
 */
export function useChatScroll(options: ChatScrollOptions): ChatScroll {
  const { scrollerRef, contentRef, ready, rows, markerSelector } = options
  const latest = useLatest(options)
  const chat = useOnce(() => createChatScroll(() => latest.current))

  useLayoutEffect(() => {
    if (ready) chat.land(markerSelector)
  }, [chat, ready, markerSelector])

  // biome-ignore lint/correctness/useExhaustiveDependencies: new rows must be followed before a scroll event sees them
  useLayoutEffect(chat.onResize, [rows])

  useEffect(() => {
    if (!ready) return
    const observer = new ResizeObserver(chat.onResize)
    for (const element of [scrollerRef.current, contentRef.current]) if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [chat, ready, scrollerRef, contentRef])

  return chat
}

const fromBottom = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) => scrollHeight - scrollTop - clientHeight

const bottomOf = (row: HTMLElement) => row.offsetTop + row.offsetHeight

function offsetFor(scroller: HTMLElement, target: Element, block: 'start' | 'center'): number {
  const { top, height } = target.getBoundingClientRect()
  const margin = block === 'center' ? (scroller.clientHeight - height) / 2 : 0
  return scroller.scrollTop + top - scroller.getBoundingClientRect().top - Math.max(margin, MARKER_MARGIN_PX)
}

function createChatScroll(options: () => ChatScrollOptions) {
  /** The view follows the newest message. */
  let pinned = true
  let landedOnMarker = false
  let lastTop = 0
  let firstRow: { row: HTMLElement; bottom: number } | null = null

  const nearNewest = (scroller: HTMLElement) => !options().hasMoreNewer && fromBottom(scroller) < NEAR_BOTTOM_PX

  function moveTo(scroller: HTMLElement, top: number) {
    scroller.scrollTop = top
    lastTop = scroller.scrollTop
  }

  function report(scroller: HTMLElement) {
    const atBottom = nearNewest(scroller)
    options().onScrollUpdate({ scroller, atBottom, atTail: atBottom && fromBottom(scroller) < AT_TAIL_PX })
  }

  function scrollToBottom() {
    const scroller = options().scrollerRef.current
    pinned = true
    if (scroller) moveTo(scroller, scroller.scrollHeight)
  }

  /** Answers the element, or null when it isn't drawn. */
  function scrollToSelector(selector: string, block: 'start' | 'center' = 'center'): Element | null {
    const scroller = options().scrollerRef.current
    const target = scroller?.querySelector(selector)
    if (!scroller || !target) return null
    moveTo(scroller, offsetFor(scroller, target, block))
    // Only at the very end: any nearer, following would at once push the target out of its place.
    pinned = nearNewest(scroller) && fromBottom(scroller) < AT_TAIL_PX
    report(scroller)
    return target
  }

  /** The browser lets go of the view at the very top, where an older page restyles the row that it held on to. */
  function holdAcrossOlderPage(scroller: HTMLElement) {
    const before = firstRow
    const row = scroller.querySelector<HTMLElement>('[data-mid]')
    firstRow = row && { row, bottom: bottomOf(row) }
    if (!before?.row.isConnected || before.row === row) return
    const top = lastTop + bottomOf(before.row) - before.bottom
    if (Math.abs(scroller.scrollTop - top) > 1) scroller.scrollTop = top
    lastTop = scroller.scrollTop
  }

  return {
    scrollToBottom,
    scrollToSelector,
    isAtBottom: () => pinned,

    /** A marker that is only placed after the thread opened is still landed on, unless the reader has moved away. */
    land(markerSelector: string | undefined) {
      if (markerSelector === undefined || landedOnMarker) return
      landedOnMarker = true
      if (pinned) scrollToSelector(markerSelector, 'start')
    },

    onScroll() {
      const { scrollerRef, hasMore, hasMoreNewer, onLoadOlder, onLoadNewer } = options()
      const scroller = scrollerRef.current
      if (!scroller) return
      const moved = scroller.scrollTop - lastTop
      lastTop = scroller.scrollTop
      // From the bottom no reader scrolls down: that is the browser, when a narrower pane makes the rows above taller.
      if (moved < 0 || (moved > 0 && !pinned)) pinned = nearNewest(scroller)
      if (moved < 0 && hasMore && lastTop < PAGE_TRIGGER_PX) onLoadOlder()
      if (moved > 0 && hasMoreNewer && fromBottom(scroller) < PAGE_TRIGGER_PX) onLoadNewer()
      report(scroller)
    },

    onResize() {
      const { scrollerRef, hasMore, onLoadOlder } = options()
      const scroller = scrollerRef.current
      if (!scroller?.clientHeight) return
      holdAcrossOlderPage(scroller)
      if (pinned) scrollToBottom()
      // A thread that doesn't fill its pane can't be scrolled to ask for more.
      if (hasMore && scroller.scrollHeight <= scroller.clientHeight) onLoadOlder()
      report(scroller)
    },
  }
}
