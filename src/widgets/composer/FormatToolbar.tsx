import Bold from 'lucide-react/icons/bold'
import Code from 'lucide-react/icons/code'
import EyeOff from 'lucide-react/icons/eye-off'
import Italic from 'lucide-react/icons/italic'
import Link from 'lucide-react/icons/link'
import SquareCode from 'lucide-react/icons/square-code'
import Strikethrough from 'lucide-react/icons/strikethrough'
import TextQuote from 'lucide-react/icons/text-quote'
import Underline from 'lucide-react/icons/underline'
import { type KeyboardEvent, type MouseEvent, memo, useState } from 'react'
import type { MarkupActionId } from '../../domains/markup/index.ts'
import { IconButton, nextRadioIndex } from '../../ground/ui/controls/index.ts'
import styles from './MessageComposer.module.css'

const TOOLBAR = [
  { id: 'bold', icon: Bold, title: 'Bold (Ctrl+B)' },
  { id: 'italic', icon: Italic, title: 'Italic (Ctrl+I)' },
  { id: 'underline', icon: Underline, title: 'Underline (Ctrl+U)' },
  { id: 'strike', icon: Strikethrough, title: 'Strikethrough (Ctrl+Shift+X)' },
  { id: 'code', icon: Code, title: 'Inline code' },
  { id: 'codeblock', icon: SquareCode, title: 'Code block' },
  { id: 'quote', icon: TextQuote, title: 'Quote (Ctrl+Shift+.)' },
  { id: 'spoiler', icon: EyeOff, title: 'Spoiler' },
  { id: 'link', icon: Link, title: 'Link' },
] as const

/** For `onMouseDown`: the editor keeps the focus, and so its selection. */
export const keepFocus = (event: MouseEvent) => event.preventDefault()

/** One Tab stop; the arrows move within it. */
export const FormatToolbar = memo(function FormatToolbar({ onFormat }: { onFormat(id: MarkupActionId): void }) {
  const [tabStop, setTabStop] = useState(0)

  function moveByArrow(event: KeyboardEvent<HTMLElement>) {
    const next = nextRadioIndex(event.key, tabStop, TOOLBAR.length)
    if (next === null) return
    event.preventDefault()
    event.currentTarget.querySelectorAll('button')[next]?.focus()
  }

  return (
    <div role="toolbar" aria-label="Formatting" className={styles.format} onKeyDown={moveByArrow}>
      {TOOLBAR.map(({ id, icon, title }, at) => (
        <IconButton
          key={id}
          small
          icon={icon}
          label={title}
          tabIndex={at === tabStop ? 0 : -1}
          onFocus={() => setTabStop(at)}
          onMouseDown={keepFocus}
          onClick={() => onFormat(id)}
        />
      ))}
    </div>
  )
})
