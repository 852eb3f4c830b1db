/*
 * Lays out a message row below its header line, from the facts already worked out in its Row.
 * Content decides which pieces appear and in what order; the smaller components each draw one
 * piece and call the row's callbacks with the message's id. Whether a message shows its words, a
 * dice scene or a notice is settled here, and so is which messages get invite cards.
 */
import Ban from 'lucide-react/icons/ban'
import Check from 'lucide-react/icons/check'
import EyeOff from 'lucide-react/icons/eye-off'
import RotateCw from 'lucide-react/icons/rotate-cw'
import Trash2 from 'lucide-react/icons/trash-2'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import { type MouseEvent, type ReactNode, useId } from 'react'
import { timeLabel } from '../../../../shared/days.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { MediaAlbum } from '../../attachments/index.ts'
import { DiceRoll } from '../../emoji/index.ts'
import { MessageContent } from '../content/MessageContent.tsx'
import { InviteEmbeds } from '../invites/InviteEmbeds.tsx'
import styles from './Content.module.css'
import type { Row } from './facts.ts'
import { PinBadge } from './Heading.tsx'
import { ROW } from './list.ts'
import { CommandLine, ForwardLine, ReplyLine } from './References.tsx'
import type { LongBody } from './use-long-body.ts'

const PRIVATE_REPLY_NOTE = 'Only you can see this'
const PRIVATE_REPLY_DISMISS = 'Dismiss'

/** For a button that its own press removes. */
const handingFocusToRow = (act: () => void) => (event: MouseEvent) => {
  // React redraws after the handler has returned, so the button is still inside its row when the
  // next line looks for it. The focus then stays in the thread, and preventScroll keeps the thread
  // from moving.
  act()
  event.currentTarget.closest<HTMLElement>(ROW)?.focus({ preventScroll: true })
}

interface ContentProps {
  row: Row
  /**
   * Carries the part of the body to show now and, where there is one, the toggle for the rest.
   */
  long: LongBody
  reactionChips: ReactNode
  copied: boolean
}

/** Everything under the header line. */
export function Content({ row, long, reactionChips, copied }: ContentProps) {
  // A row without a header line has no place for the AI title and the pin badge, so they are drawn
  // here instead. The words give way to a dice scene or to the notice of an unopened message.
  // Secret messages get no invite cards: a card sends its code to the server, which would reveal a
  // part of the body.
  const { m, dice, showsHead } = row
  return (
    <div className="group-msg-content">
      {!showsHead && row.aiTitle && <span className={`sr ${styles.spoken}`}>{row.aiTitle}</span>}
      <ForwardLine row={row} />
      <CommandLine row={row} />
      <ReplyLine row={row} />
      {!showsHead && row.pinned && <PinBadge />}
      {dice && <DiceRoll dice={dice} messageId={m.id} ts={m.ts} />}
      {row.unopened && <p className={classNames(styles.notice, m.secret?.red && styles.red)}>{m.secret?.notice}</p>}
      {!dice && !row.unopened && <Words row={row} long={long} />}
      <Album row={row} />
      {m.secret?.notes?.map((note) => (
        <p key={note} className={styles.warning}>
          <TriangleAlert className="icon xs" aria-hidden />
          {note}
        </p>
      ))}
      {row.send?.status === 'failed' && <FailedSendActions row={row} />}
      {!m.secret && <InviteEmbeds body={m.body} />}
      {reactionChips}
      {row.privateReply && <PrivateNote row={row} />}
      {copied && (
        <span className="msg-copied" role="status">
          <Check className="icon xs" aria-hidden />
          Copied
        </span>
      )}
    </div>
  )
}

/**
 * A body of nothing but white space, such as that of a picture without a caption, draws no text
 * block, and the edited mark goes with it. The check reads the whole body, while the text drawn is
 * the shown part. A busy toggle is marked with aria-disabled and not with disabled, so it keeps
 * the focus; a press still reaches toggle.press meanwhile.
 */
function Words({ row: { m, selfId }, long: { shown, toggle } }: Pick<ContentProps, 'row' | 'long'>) {
  // Ties the toggle to the text that it opens, with an id that no other row shares.
  const id = useId()
  return (
    <>
      {/\S/.test(m.body) && (
        <div id={id} className={styles.words}>
          <MessageContent body={shown} mentions={m.mentions} selfId={selfId} />
          {m.editedAt !== undefined && (
            <span className={styles.edited} title={`Edited ${timeLabel(m.editedAt)}`}>
              (edited)
            </span>
          )}
        </div>
      )}
      {toggle && (
        <button
          type="button"
          className={`link ${styles.more}`}
          aria-expanded={toggle.open}
          aria-controls={id}
          aria-busy={toggle.busy || undefined}
          aria-disabled={toggle.busy || undefined}
          onClick={toggle.press}
        >
          {toggle.label}
        </button>
      )}
    </>
  )
}

/**
 * Needs both attachments and a conversation to find them in. A row that the server doesn't hold
 * passes no messageId, since its own may be a local one, such as "pending:" and a nonce.
 */
function Album({ row: { m, conversationRef, noServerRow, senderName, selfId } }: { row: Row }) {
  if (!m.attachments?.length || !conversationRef) return null
  return (
    <MediaAlbum
      attachments={m.attachments}
      senderId={m.fromUserId}
      conversationRef={conversationRef}
      messageId={noServerRow ? undefined : m.id}
      senderName={senderName}
      selfId={selfId}
    />
  )
}

/** Always in sight: a failed row is the only copy of the person's words. */
const FailedSendActions = ({ row: { m, onRetryFailed, onDiscardFailed } }: { row: Row }) => (
  <div className={styles.repair}>
    {onRetryFailed && (
      <Button type="button" className="small" onClick={handingFocusToRow(() => onRetryFailed(m.id))}>
        <RotateCw className="icon xs" aria-hidden />
        Retry
      </Button>
    )}
    {onDiscardFailed && (
      <Button type="button" variant="ghost" className="small" onClick={() => onDiscardFailed(m.id)}>
        <Trash2 className="icon xs" aria-hidden />
        Discard
      </Button>
    )}
  </div>
)

/**
 * The button appears only if the host can dismiss. Its label names the sender, because several
 * buttons that all say Dismiss couldn't be told apart by ear.
 */
const PrivateNote = ({ row: { m, senderName, onDismissPrivate } }: { row: Row }) => (
  <p className={styles.private}>
    <EyeOff className="icon xs" aria-hidden />
    <span>{PRIVATE_REPLY_NOTE}</span>
    {onDismissPrivate && (
      <button
        type="button"
        className="link"
        aria-label={`Dismiss ${senderName}'s private answer`}
        onClick={() => onDismissPrivate(m.id)}
      >
        {PRIVATE_REPLY_DISMISS}
      </button>
    )}
  </p>
)

/**
 * Show takes this line away along with itself, so the focus is handed to the row, which stays.
 */
export const BlockedLine = ({ onShow }: { onShow(): void }) => (
  <p className={styles.blocked}>
    <Ban className="icon xs" aria-hidden />
    <span>Blocked message</span>
    <button type="button" className="link" aria-label="Show blocked message" onClick={handingFocusToRow(onShow)}>
      Show
    </button>
  </p>
)
