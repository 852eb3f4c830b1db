/*
 * Draws who wrote a row and when: the gutter beside it and the header line above it. Both work
 * from the same Row, and in both a send state stands in place of the time for as long as row.send
 * is set. The name and the avatar open the profile through one shared helper. A message that
 * didn't open names no writer in either place.
 */
import Check from 'lucide-react/icons/check'
import CircleAlert from 'lucide-react/icons/circle-alert'
import Clock from 'lucide-react/icons/clock'
import Lock from 'lucide-react/icons/lock'
import Pin from 'lucide-react/icons/pin'
import { useId } from 'react'
import { timeLabel } from '../../../../shared/days.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { BotChip } from '../../people/index.ts'
import type { Row } from './facts.ts'
import styles from './Heading.module.css'

const SEND_ICON = { sending: Clock, sent: Check, failed: CircleAlert }
const SENT_TITLE = 'Delivered — this copy clears when you return to the present'

/**
 * Gives a handler only when both the sender's record and the host's callback are there. Callers
 * test the result to choose between a button and plain content, so no button is drawn that could
 * do nothing.
 */
const profileOpener = ({ sender, onOpenProfile }: Row) => sender && onOpenProfile && (() => onOpenProfile(sender))

/** The avatar beside a header line; beside any other row, its time and, unseen, its writer. */
export const Gutter = ({ row, id }: { row: Row; id: string }) => (
  <div id={id} className="group-msg-gutter">
    {!row.collapsed && (row.showsHead ? <Portrait row={row} /> : <Byline row={row} />)}
  </div>
)

const Byline = ({ row }: { row: Row }) => (
  <>
    {!row.unopened && <span className="sr">{row.senderName}</span>}
    <HoverTime row={row} />
  </>
)

/** Silent, since it takes the place of a send state that was read out. */
const SentAt = ({ m, className }: { m: Row['m']; className?: string }) => (
  <time className={className} aria-live="off" title={m.secret?.sentFrom}>
    {timeLabel(m.ts)}
  </time>
)

/**
 * An unopened message gets a lock before any sender data is read, so the picture can't suggest an
 * author that nothing proves.
 */
function Portrait({ row }: { row: Row }) {
  const { m, sender, senderName, tag } = row
  if (row.unopened) {
    return (
      <span className={`avatar ${styles.lock}`}>
        <Lock className="icon s" aria-hidden />
      </span>
    )
  }

  // The author's id goes along for a sender who has no accent or no record.
  const accent = resolveAvatarGrad(sender?.avatarAccent, m.fromUserId)
  // Without a sender record the avatar falls back to the name that the row was given.
  const avatar = <Avatar name={sender?.displayName ?? senderName} avatarUrl={sender?.avatarUrl} accent={accent} />
  const openProfile = profileOpener(row)
  if (!openProfile) return avatar

  // The name beside it is the Tab stop for the same action.
  const label = `View ${tag ? `${senderName} ${tag}` : senderName}'s profile`
  return (
    <button type="button" className="avatar bare" aria-label={label} tabIndex={-1} onClick={openProfile}>
      {avatar}
    </button>
  )
}

/**
 * The icon alone says nothing to a screen reader, so the label is there twice: as a tooltip and as
 * hidden text.
 */
function HoverTime({ row: { m, send } }: { row: Row }) {
  if (!send) return <SentAt m={m} className="group-msg-time-hover" />
  const Icon = send.status === 'sent' ? Check : Clock
  return (
    <span className="group-msg-time-hover send-state" title={send.label}>
      <Icon className="icon" aria-hidden />
      <span className="sr">{send.label}</span>
    </span>
  )
}

interface HeadLineProps {
  row: Row
  /** The pointer or the focus is on the row. Only then is the name a Tab stop, or every row would add one. */
  attended: boolean
}

/**
 * The short AI tag is hidden from screen readers, which get the full sentence instead; the pointer
 * finds the same sentence in the tooltip.
 */
export const HeadLine = ({ row, attended }: HeadLineProps) => (
  <div className="group-msg-head">
    {!row.unopened && <Author row={row} attended={attended} />}
    <When row={row} />
    {row.aiTitle && (
      <span className={`tag ${styles.ai}`} title={row.aiTitle}>
        <span aria-hidden>AI</span>
        <span className="sr">{row.aiTitle}</span>
      </span>
    )}
    {row.pinned && <PinBadge />}
  </div>
)

function Author({ row, attended }: HeadLineProps) {
  const { senderName, tag } = row
  // The tag stands outside the name's button, so the button points to it by id. With useId each
  // row describes its name by its own tag.
  const tagId = useId()
  // With no profile to open the name is plain text. Otherwise it is a button that always takes a
  // click but joins the Tab order only while the row is attended.
  const openProfile = profileOpener(row)
  return (
    <>
      {openProfile ? (
        <button
          type="button"
          className="bare person-name"
          tabIndex={attended ? 0 : -1}
          aria-describedby={tag && tagId}
          onClick={openProfile}
        >
          <span className="cut">{senderName}</span>
        </button>
      ) : (
        <span className="person-name cut">{senderName}</span>
      )}
      {tag && (
        <span id={tagId} className={styles.number}>
          {tag}
        </span>
      )}
      {row.isBot && <BotChip />}
    </>
  )
}

/**
 * The status role has each change of the label read out, say from sending to failed. Once the row
 * is no longer pending, send is null and the silent time takes over. A sent row's tooltip explains
 * why the copy is still there, where the other states repeat their label.
 */
function When({ row: { m, send } }: { row: Row }) {
  if (!send) return <SentAt m={m} />
  const Icon = SEND_ICON[send.status]
  return (
    <span className="send-state" role="status" title={send.status === 'sent' ? SENT_TITLE : send.label}>
      <Icon className="icon" aria-hidden />
      <span className="cut">{send.label}</span>
    </span>
  )
}

/**
 * Shared with the content below, which draws it for pinned rows that have no header line.
 */
export const PinBadge = () => (
  <span className={styles.pin} title="Pinned message">
    <Pin className="icon" aria-hidden />
    Pinned
  </span>
)
