import Copy from 'lucide-react/icons/copy'
import Pencil from 'lucide-react/icons/pencil'
import Reply from 'lucide-react/icons/reply'
import Trash2 from 'lucide-react/icons/trash-2'
import { type KeyboardEvent, useState } from 'react'
import { Button } from '../../ground/ui/controls/index.ts'
import { type Anchor, ContextMenu, isPoint, MenuItem, MenuSeparator } from '../../ground/ui/overlay/index.ts'
import styles from './MessageActionMenu.module.css'
import { MenuReactions } from './Reactions.tsx'
import type { RowReactions } from './reactions.ts'

/** What can be done with one row; what is absent isn't offered. */
export interface MessageActions {
  reactions?: RowReactions
  onReply?(): void
  onCopy(): void
  onEdit?(): void
  onDelete?(): void
}

interface MessageActionMenuProps extends MessageActions {
  id?: string
  anchor: Anchor
  onClose(): void
}

export function MessageActionMenu(props: MessageActionMenuProps) {
  const { id, anchor, onClose, reactions, onReply, onCopy, onEdit, onDelete } = props
  const [step, setStep] = useState<'menu' | 'confirm' | 'back'>('menu')
  const confirming = step === 'confirm'
  const stepBack = () => setStep('back')

  function onKeyDown(event: KeyboardEvent) {
    if (!confirming || event.key !== 'Escape') return
    event.preventDefault()
    stepBack()
  }

  function confirmDelete() {
    onClose()
    onDelete?.()
  }

  return (
    <ContextMenu
      id={id}
      anchor={anchor}
      onClose={onClose}
      aria-label="Message actions"
      placement={isPoint(anchor) ? 'bottom-start' : 'bottom-end'}
      menuRevision={confirming}
      onKeyDown={onKeyDown}
      onBack={confirming ? stepBack : undefined}
      backLabel="Back to the message menu"
    >
      {reactions && (
        <>
          <MenuReactions reactions={reactions} />
          <MenuSeparator />
        </>
      )}
      {confirming ? (
        <MenuConfirm title="Delete this message?" confirmLabel="Delete" onCancel={stepBack} onConfirm={confirmDelete} />
      ) : (
        <>
          {onReply && (
            <MenuItem icon={Reply} onSelect={onReply}>
              Reply
            </MenuItem>
          )}
          <MenuItem icon={Copy} onSelect={onCopy}>
            Copy text
          </MenuItem>
          {onEdit && (
            <MenuItem icon={Pencil} onSelect={onEdit}>
              Edit message
            </MenuItem>
          )}
          {onDelete && (
            <>
              <MenuSeparator />
              <MenuItem icon={Trash2} danger keepOpen autoFocus={step === 'back'} onSelect={() => setStep('confirm')}>
                Delete message
              </MenuItem>
            </>
          )}
        </>
      )}
    </ContextMenu>
  )
}

interface MenuConfirmProps {
  title: string
  confirmLabel: string
  onCancel(): void
  onConfirm(): void
}

/** "Cancel" has the focus, so that a stray Enter destroys nothing. */
function MenuConfirm({ title, confirmLabel, onCancel, onConfirm }: MenuConfirmProps) {
  return (
    <div role="alertdialog" aria-label={title} className={styles.confirm}>
      <p className={styles.title}>{title}</p>
      <Button type="button" className={styles.cancel} autoFocus onClick={onCancel}>
        Cancel
      </Button>
      <Button type="button" className={styles.destroy} onClick={onConfirm}>
        {confirmLabel}
      </Button>
    </div>
  )
}
