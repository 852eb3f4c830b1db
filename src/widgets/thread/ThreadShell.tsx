import ArrowDown from 'lucide-react/icons/arrow-down'
import type { KeyboardEvent, ReactNode } from 'react'
import { MAX_TEXT_LEN } from '../../../shared/limits.ts'
import { useDraft } from '../../domains/drafts/index.ts'
import { Button, classNames } from '../../ground/ui/controls/index.ts'
import { isComposing, OPEN_POPOVER_TRIGGER } from '../../ground/ui/overlay/index.ts'
import { MessageComposer } from '../composer/index.ts'
import { ReplyBar } from './ReplyBar.tsx'
import { newMessagesLabel } from './use-new-messages-below.ts'
import type { ThreadScaffold } from './use-thread-scaffold.ts'
import './thread.css'

interface ThreadComposerConfig {
  placeholder: string
  autoFocus: boolean
  onTyping(isTyping: boolean): void
}

interface ThreadShellProps {
  t: ThreadScaffold
  className: string
  /** The thread's accessible name. */
  label: string
  header: ReactNode
  /** Stands in the list's place until the scaffold is ready. */
  emptyState: ReactNode
  /** The view's own pills. */
  afterMessages?: ReactNode
  /** For screen readers; the header shows it. */
  typingText: string
  composer: ThreadComposerConfig
  /** The rows, oldest first. */
  children: ReactNode
}

/** The frame of every kind of thread: header, list, pills, composer. */
export function ThreadShell(props: ThreadShellProps) {
  const { t } = props

  function cancelReplyOnEscape(event: KeyboardEvent) {
    if (!t.replyingTo || event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    if (event.currentTarget.querySelector(OPEN_POPOVER_TRIGGER)) return
    event.preventDefault()
    t.cancelReply()
  }

  return (
    <section
      ref={t.rootRef}
      className={classNames('thread', props.className)}
      aria-label={props.label}
      onKeyDown={cancelReplyOnEscape}
    >
      {props.header}
      {t.ready ? (
        <section ref={t.scrollerRef} className="group-messages" aria-label="Messages" onScroll={t.chat.onScroll}>
          <div ref={t.contentRef} className="group-stream">
            {props.children}
          </div>
        </section>
      ) : (
        <div className="group-messages group-messages-empty">{props.emptyState}</div>
      )}
      <div className="thread-pills" aria-live="polite">
        {props.afterMessages}
        <PillsToNewest t={t} />
      </div>
      <span className="sr" aria-live="polite">
        {props.typingText}
      </span>
      <ThreadComposer t={t} {...props.composer} />
    </section>
  )
}

function PillsToNewest({ t }: { t: ThreadScaffold }) {
  const arrow = <ArrowDown className="icon s" aria-hidden />
  if (t.hasMoreNewer) {
    return (
      <div className="thread-parked">
        Viewing older messages
        <Button type="button" className="jump-new" onClick={t.returnToPresent}>
          {arrow}Jump to present
        </Button>
      </div>
    )
  }
  if (t.newBelow === 0) return null
  return (
    <Button type="button" className="jump-new" onClick={t.returnToPresent}>
      {arrow}
      {newMessagesLabel(t.newBelow)}
    </Button>
  )
}

function ThreadComposer({ t, onTyping, ...config }: ThreadComposerConfig & { t: ThreadScaffold }) {
  const [text, setText] = useDraft(t.draftKey)
  return (
    <div className="group-composer">
      <MessageComposer
        {...config}
        value={text}
        onChange={setText}
        onSubmit={() => {
          t.send(text.trim())
          setText('')
        }}
        maxLength={MAX_TEXT_LEN}
        banner={t.replyingTo && <ReplyBar {...t.replyingTo} onCancel={t.cancelReply} />}
        onTypingChange={onTyping}
        onEditLast={t.editLast}
        focusRef={t.composerFocusRef}
      />
    </div>
  )
}

export const DayDivider = ({ label }: { label: string }) => <h3 className="day-divider">{label}</h3>
