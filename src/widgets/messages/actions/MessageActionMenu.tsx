import Ban from 'lucide-react/icons/ban'
import BotOff from 'lucide-react/icons/bot-off'
import Copy from 'lucide-react/icons/copy'
import Forward from 'lucide-react/icons/forward'
import Pencil from 'lucide-react/icons/pencil'
import Pin from 'lucide-react/icons/pin'
import PinOff from 'lucide-react/icons/pin-off'
import Reply from 'lucide-react/icons/reply'
import Trash2 from 'lucide-react/icons/trash-2'
import { type KeyboardEvent, useId, useState } from 'react'
import {
  ContextMenu,
  MenuConfirm,
  MenuItem,
  MenuSeparator,
  type PopoverProps,
} from '../../../ground/ui/overlay/index.ts'
import styles from './MessageActionMenu.module.css'
import type { Offers } from './offers.ts'
import { MenuReactions } from './Reactions.tsx'

/** The two actions that ask first. */
const QUESTIONS = {
  onDelete: { title: 'Delete this message?', confirmLabel: 'Delete' },
  onBanAuthor: {
    title: 'Ban this former member?',
    body: 'No invite will work for them until someone lifts the ban.',
    confirmLabel: 'Ban',
  },
}

type Destructive = keyof typeof QUESTIONS

interface MessageActionMenuProps extends Offers, Pick<PopoverProps, 'id' | 'anchor' | 'placement' | 'onClose'> {
  onMoreEmoji(): void
}

export function MessageActionMenu(props: MessageActionMenuProps) {
  const { id, anchor, placement, onClose, isMine, onReact, onMoreEmoji } = props
  const [question, setQuestion] = useState<{ about: Destructive; open: boolean }>()
  const asking = question?.open ? question.about : undefined
  const stepBack = () => setQuestion(question && { ...question, open: false })

  function onKeyDown(event: KeyboardEvent) {
    if (!asking || event.key !== 'Escape') return
    event.preventDefault()
    stepBack()
  }

  function confirm(action: Destructive) {
    props[action]?.()
    onClose()
  }

  return (
    <ContextMenu
      {...{ id, anchor, placement, onClose, onKeyDown }}
      aria-label="Message actions"
      // New at every draw: the entries follow the message and the person's rights.
      menuRevision={{}}
      onBack={asking && stepBack}
      backLabel="Back to the message menu"
    >
      {onReact && (
        <>
          <MenuReactions isMine={isMine} onReact={onReact} onMoreEmoji={onMoreEmoji} />
          <MenuSeparator />
        </>
      )}
      {asking ? (
        <MenuConfirm {...QUESTIONS[asking]} onCancel={stepBack} onConfirm={() => confirm(asking)} />
      ) : (
        <>
          <Entries {...props} />
          <DestructiveEntries
            {...props}
            focusOn={question?.about}
            onAsk={(about) => setQuestion({ about, open: true })}
          />
        </>
      )}
    </ContextMenu>
  )
}

function Entries({ note, pinned, ...offers }: Offers) {
  const noteId = useId()
  const entries = [
    { offer: 'onReply', icon: Reply, label: 'Reply' },
    { offer: 'onForward', icon: Forward, label: 'Forward' },
    { offer: 'onCopy', icon: Copy, label: 'Copy text' },
    { offer: 'onPin', icon: pinned ? PinOff : Pin, label: pinned ? 'Unpin message' : 'Pin message' },
    { offer: 'onEdit', icon: Pencil, label: 'Edit message' },
    { offer: 'onStopAi', icon: BotOff, label: offers.stopAiLabel, 'aria-describedby': note && noteId },
  ] as const
  return (
    <>
      {note && (
        <p id={noteId} className={styles.note}>
          {note}
        </p>
      )}
      {entries.map(
        ({ offer, icon, label, ...entry }) =>
          offers[offer] && (
            <MenuItem key={offer} icon={icon} onSelect={() => offers[offer]?.()} {...entry}>
              {label}
            </MenuItem>
          ),
      )}
    </>
  )
}

interface DestructiveEntriesProps extends Offers {
  /** The entry whose question was just cancelled. */
  focusOn?: Destructive
  onAsk(about: Destructive): void
}

function DestructiveEntries({ onDelete, onBanAuthor, deleteIsModerator, focusOn, onAsk }: DestructiveEntriesProps) {
  const asks = (about: Destructive) => ({
    danger: true,
    keepOpen: true,
    autoFocus: focusOn === about,
    onSelect: () => onAsk(about),
  })
  return (
    <>
      {(onDelete || onBanAuthor) && <MenuSeparator />}
      {onDelete && (
        <MenuItem icon={Trash2} {...asks('onDelete')}>
          {deleteIsModerator ? 'Delete (moderator)' : 'Delete message'}
        </MenuItem>
      )}
      {onBanAuthor && (
        <MenuItem icon={Ban} {...asks('onBanAuthor')}>
          Ban from community
        </MenuItem>
      )}
    </>
  )
}
