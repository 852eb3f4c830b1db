import Reply from 'lucide-react/icons/reply'
import RotateCw from 'lucide-react/icons/rotate-cw'
import Scissors from 'lucide-react/icons/scissors'
import Trash2 from 'lucide-react/icons/trash-2'
import { timeLabel } from '../../../shared/days.ts'
import type { ChatMessage, ReplyTarget } from '../../../shared/frames/index.ts'
import { Button } from '../../ground/ui/controls/index.ts'
import styles from './RowContent.module.css'
import { snippetOf } from './snippet.ts'
import type { MessageBubbleProps, RowActions } from './types.ts'

/** The words that this device has: those of a preview end in an ellipsis, wherever they are shown or copied. */
export const shownText = ({ body, fullLen }: ChatMessage): string => (fullLen === undefined ? body : `${body}…`)

export function MessageText({ m }: { m: ChatMessage }) {
  return (
    <>
      <div className="md-content" dir="auto">
        <p className={styles.words}>{shownText(m)}</p>
        {m.editedAt !== undefined && (
          <span className={styles.edited} title={`Edited ${timeLabel(m.editedAt)}`}>
            (edited)
          </span>
        )}
      </div>
      {m.fullLen !== undefined && (
        <p className={styles.reference}>
          <Scissors className="icon xs" aria-hidden />
          Only the beginning of this long message is shown · {m.fullLen.toLocaleString('en')} characters in all
        </p>
      )}
    </>
  )
}

type ReplyLineProps = { target: ReplyTarget } & Pick<RowActions, 'resolveAuthor' | 'onJumpTo'>

export function ReplyLine({ target, resolveAuthor, onJumpTo }: ReplyLineProps) {
  const glyph = <Reply className="icon xs" aria-hidden />
  if (target.deleted) return <p className={styles.reference}>{glyph}Original message was deleted</p>
  return (
    <button
      type="button"
      className={`bare ${styles.reference}`}
      title="Jump to the original message"
      onClick={() => onJumpTo(target.id)}
    >
      {glyph}
      <b className="cut">{target.fromUserId ? resolveAuthor(target.fromUserId).name : 'Unknown'}</b>
      <span className="cut">{snippetOf(target.body)}</span>
    </button>
  )
}

type RepairProps = Pick<MessageBubbleProps, 'm' | 'onRetryFailed' | 'onDiscardFailed'>

/** Always in sight: a failed row is the only copy of the person's words. */
export function FailedSendActions({ m, onRetryFailed, onDiscardFailed }: RepairProps) {
  return (
    <div className={styles.repair}>
      {onRetryFailed && (
        <Button type="button" className="small" onClick={() => onRetryFailed(m.id)}>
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
}
