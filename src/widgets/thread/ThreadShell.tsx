import Paperclip from 'lucide-react/icons/paperclip'
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { useConversationCovered } from '../../ground/state/covered.ts'
import { useDeviceZone } from '../../ground/state/midnight.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import { conversationMark, isComposing, OPEN_POPOVER_TRIGGER } from '../../ground/ui/overlay/index.ts'
import { registerMiniViewAnchor } from '../calls/index.ts'
import { ThreadScrollHoldContext } from '../messages/index.ts'
import { useSelectionSnap } from './copy/selection-snap.ts'
import { ThreadSearchBar } from './search/ThreadSearchBar.tsx'
import { ThreadComposer, type ThreadComposerConfig } from './ThreadComposer.tsx'
import { ThreadPills } from './ThreadPills.tsx'
import type { ThreadScaffold } from './use-thread-scaffold.ts'
import './thread.css'

interface ThreadShellProps {
  t: ThreadScaffold
  className: string
  /** The thread's accessible name. */
  label: string
  /** Absent in the compact form. It shows who is typing; without it the shell does. */
  header?: ReactNode
  banner?: ReactNode
  searchPlaceholder: string
  /** What the thread says while files are dragged over it. */
  dropLabel?: ReactNode
  /** Stands in the list's place until the scaffold is ready. */
  emptyState: ReactNode
  /** The view's own pills. */
  afterMessages?: ReactNode
  typingText: string
  /** Absent where the reader may not write; `composerFallback` then stands in its place. */
  composer?: ThreadComposerConfig
  composerFallback?: ReactNode
  /** The rows, oldest first. */
  children: ReactNode
}

/** The frame of every kind of thread. */
export function ThreadShell(props: ThreadShellProps) {
  const { t, header, composer } = props

  function cancelReplyOnEscape(event: KeyboardEvent) {
    if (!t.reply.replyingTo || event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    if (event.currentTarget.querySelector(OPEN_POPOVER_TRIGGER)) return
    event.preventDefault()
    t.reply.cancelReply()
  }

  function closeSearch() {
    t.search.closeSearch()
    t.focusComposer()
  }

  return (
    <section
      ref={t.rootRef}
      className={classNames('thread', props.className)}
      aria-label={props.label}
      onKeyDown={cancelReplyOnEscape}
      {...conversationMark(t.draftKey)}
      {...t.dragHandlers}
    >
      {t.dragging && (
        <div className="drop-overlay" aria-hidden>
          <Paperclip className="icon xl" />
          {props.dropLabel}
        </div>
      )}
      {header}
      {props.banner}
      {t.search.searchOpen && (
        <ThreadSearchBar search={t.search} placeholder={props.searchPlaceholder} onClose={closeSearch} />
      )}
      <MessageList t={t} emptyState={props.emptyState}>
        {props.children}
      </MessageList>
      <ThreadPills t={t}>{props.afterMessages}</ThreadPills>
      {header ? (
        <span className="sr" aria-live="polite" data-testid="thread-typing-live">
          {props.typingText}
        </span>
      ) : (
        <TypingRow text={props.typingText} capped />
      )}
      {composer ? <ThreadComposer t={t} {...composer} /> : props.composerFallback}
    </section>
  )
}

function MessageList({ t, emptyState, children }: Pick<ThreadShellProps, 't' | 'emptyState' | 'children'>) {
  const { ready, scrollerRef, chat } = t
  const zone = useDeviceZone()
  const covered = useConversationCovered() // a notification then says what arrives
  const placeholderRef = useRef<HTMLDivElement>(null)
  useSelectionSnap(scrollerRef)
  useLayoutEffect(() => {
    const list = (ready ? scrollerRef : placeholderRef).current
    return list ? registerMiniViewAnchor(list) : undefined
  }, [ready, scrollerRef])

  if (!ready) {
    return (
      <div key="empty" ref={placeholderRef} className="group-messages group-messages-empty">
        {emptyState}
      </div>
    )
  }
  return (
    <div
      ref={scrollerRef}
      className="group-messages"
      role="log"
      aria-label="Messages"
      aria-live={t.drawn.paged || covered ? 'off' : 'polite'}
      aria-relevant="additions"
      tabIndex={-1}
      onScroll={chat.onScroll}
      onWheel={chat.endLanding}
      onTouchMove={chat.endLanding}
      onCopy={t.onCopy}
    >
      <div ref={t.contentRef} className="group-stream">
        <ThreadScrollHoldContext key={zone} value={chat.holdInPlaceGrowth}>
          {children}
        </ThreadScrollHoldContext>
      </div>
    </div>
  )
}

/** Keeps its line while nobody types, so that the list doesn't move. `capped` lines it up with the messages. */
export const TypingRow = ({ text, capped }: { text: string; capped?: boolean }) => (
  <p className={classNames('typing-row', capped && 'capped')} aria-live="polite">
    {text}
  </p>
)

export const DayDivider = ({ label }: { label: string }) => <h3 className="day-divider">{label}</h3>
