// The buttons at the end of the input row. They are memoised, since the composer is drawn at every key.
import ArrowUp from 'lucide-react/icons/arrow-up'
import Check from 'lucide-react/icons/check'
import Smile from 'lucide-react/icons/smile'
import Type from 'lucide-react/icons/type'
import { memo } from 'react'
import { IconButton } from '../../ground/ui/controls/index.ts'
import { Popover, usePopover } from '../../ground/ui/overlay/index.ts'
import { EmojiPicker } from '../emoji/index.ts'
import { keepFocus } from './FormatToolbar.tsx'
import styles from './MessageComposer.module.css'
import { textOverReason } from './text-budget.ts'

const PICKER_GAP = 6
const SEND_ICON = { Send: ArrowUp, Save: Check }

export const FormatToggle = memo(function FormatToggle({ open, onToggle }: { open: boolean; onToggle(): void }) {
  return (
    <IconButton
      icon={Type}
      label="Formatting"
      title="Formatting · Markdown supported · Enter to send, Shift+Enter for a new line"
      aria-pressed={open}
      onMouseDown={keepFocus}
      onClick={onToggle}
    />
  )
})

export const EmojiButton = memo(function EmojiButton({ onPick }: { onPick(emoji: string): void }) {
  const { trigger, popover } = usePopover()
  return (
    <>
      <IconButton icon={Smile} label="Emoji" onMouseDown={keepFocus} {...trigger} />
      <Popover {...popover} aria-label="Emoji" placement="top-end" gap={PICKER_GAP} autoFocus>
        <EmojiPicker onPick={onPick} />
      </Popover>
    </>
  )
})

interface SendButtonProps {
  label: keyof typeof SEND_ICON
  sendable: boolean
  /** Characters too many. */
  over: number
  onSend(): void
}

export const SendButton = memo(function SendButton({ label, sendable, over, onSend }: SendButtonProps) {
  return (
    <IconButton
      icon={SEND_ICON[label]}
      label={label}
      title={over > 0 ? textOverReason(over) : label}
      className={styles.send}
      disabled={!sendable || over > 0}
      onMouseDown={keepFocus}
      onClick={onSend}
    />
  )
})
