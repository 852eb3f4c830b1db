import Check from 'lucide-react/icons/check'
import { type MouseEvent, memo } from 'react'
import { isMentionOf } from '../../ground/chat/mentions.ts'
import { classNames, styleVariables, useCopyFeedback } from '../../ground/ui/controls/index.ts'
import { senderHue } from '../../ground/ui/identity/index.ts'
import { useContextMenu } from '../../ground/ui/overlay/index.ts'
import { EditBox } from './EditBox.tsx'
import { MessageActionMenu, type MessageActions } from './MessageActionMenu.tsx'
import { MessageTools } from './MessageTools.tsx'
import { pendingRowLabel, pendingRowStatus } from './pending-rows.ts'
import { ReactionChips } from './Reactions.tsx'
import { FailedSendActions, MessageText, ReplyLine, shownText } from './RowContent.tsx'
import { RowGutter, RowHead, type SendMark } from './RowHeading.tsx'
import { type RowReactions, tallyReactions } from './reactions.ts'
import type { MessageBubbleProps } from './types.ts'
import { isEditable, useRowEdit } from './use-row-edit.ts'
import './message-row.css'
import './message-layouts.css'

/** One row of any thread. It draws what the thread hands it, and reports what the person does. */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const { m, startsGroup, editing } = props
  const edit = useRowEdit(props)
  const { copied, copy } = useCopyFeedback()
  const menu = useContextMenu()
  const send = sendMarkOf(props)
  const actions: MessageActions = { ...serverActions(props, edit.open), onCopy: () => copy(shownText(m)) }
  const { reactions } = actions

  // Selected text and the edit box have the window's own menu.
  const onContextMenu = (event: MouseEvent) => !editing && !getSelection()?.toString().trim() && menu.open(event)

  return (
    <article
      className={rowMarkers(props, send)}
      data-mid={m.id}
      style={styleVariables({ '--sender-hue': senderHue(m.fromUserId) })}
      onContextMenu={onContextMenu}
    >
      <RowGutter sender={props.sender} startsGroup={startsGroup} ts={m.ts} send={send} />
      <div className="group-msg-body">
        {startsGroup && <RowHead name={props.senderName} ts={m.ts} send={send} />}
        {editing ? (
          <EditBox key={edit.refused?.reason} m={m} refused={edit.refused} onSave={edit.save} onClose={edit.close} />
        ) : (
          <div className="group-msg-content">
            {m.replyTo && (
              <ReplyLine target={m.replyTo} resolveAuthor={props.resolveAuthor} onJumpTo={props.onJumpTo} />
            )}
            <MessageText m={m} />
            {send?.status === 'failed' && <FailedSendActions {...props} />}
            {reactions?.chips.length ? <ReactionChips reactions={reactions} /> : null}
          </div>
        )}
      </div>
      {copied ? (
        <span className="msg-copied" role="status">
          <Check className="icon xs" aria-hidden />
          Copied
        </span>
      ) : null}
      {!editing && <MessageTools {...actions} />}
      {menu.popover.anchor && <MessageActionMenu {...actions} anchor={menu.popover.anchor} onClose={menu.close} />}
    </article>
  )
})

function sendMarkOf({ pending, failure, sentId, slowSend, waitingForConnection }: MessageBubbleProps): SendMark | null {
  if (!pending) return null
  const state = { failure, sentId, slow: slowSend }
  return { status: pendingRowStatus(state), label: pendingRowLabel(state, waitingForConnection) }
}

const rowMarkers = ({ m, selfId, startsGroup, editing }: MessageBubbleProps, send: SendMark | null) =>
  classNames(
    'group-msg',
    m.fromUserId === selfId ? 'mine' : 'theirs',
    startsGroup ? 'starts' : 'cont',
    isMentionOf(m, selfId) && 'mentions-me',
    editing && 'editing',
    send && `pending ${send.status}`,
  )

/** The actions that need a message on the server, which a waiting send hasn't. */
function serverActions(props: MessageBubbleProps, openEdit: () => void): Omit<MessageActions, 'onCopy'> {
  const { m, selfId } = props
  if (props.pending) return {}
  return {
    reactions: reactionsOf(props),
    onReply: () => props.onReply(m),
    onEdit: isEditable(m, selfId) ? openEdit : undefined,
    onDelete: m.fromUserId === selfId ? () => props.onDelete(m.id) : undefined,
  }
}

function reactionsOf({ m, selfId, onReact }: MessageBubbleProps): RowReactions {
  const chips = tallyReactions(m.reactions, selfId)
  const isMine = (emoji: string) => chips.some((chip) => chip.emoji === emoji && chip.mine)
  return { chips, isMine, toggle: (emoji) => onReact(m.id, emoji, !isMine(emoji)) }
}
