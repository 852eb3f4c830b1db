// An editor that opens inside a settings pane, in the place of its row or under its list.
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { focusIfDropped, isComposing } from '../../../ground/ui/overlay/index.ts'
import styles from './lists.module.css'

/** Opening focuses the field. Closing gives a lost focus to `returnTo`, else to the button that opened the editor. */
export function useInlineEditorFocus<Field extends HTMLElement = HTMLInputElement>(
  open: boolean,
  returnTo?: () => HTMLElement | null | undefined,
) {
  const triggerRef = useRef<HTMLButtonElement>(null)
  const fieldRef = useRef<Field>(null)
  const wasOpen = useRef(open)
  const giveBack = useStable(() => focusIfDropped(returnTo?.() ?? triggerRef.current))
  useLayoutEffect(() => {
    if (open === wasOpen.current) return
    wasOpen.current = open
    if (open) fieldRef.current?.focus()
    else giveBack()
  }, [open, giveBack])
  return { triggerRef, fieldRef }
}

interface InlineEditorProps {
  label: string
  className?: string
  /** Escape calls it, and leaves the settings open. */
  onCancel?(): void
  children: ReactNode
}

export function InlineEditor({ label, className, onCancel, children }: InlineEditorProps) {
  function onKeyDown(event: KeyboardEvent) {
    if (!onCancel || event.key !== 'Escape' || isComposing(event)) return
    event.preventDefault()
    event.stopPropagation()
    onCancel()
  }
  return (
    <fieldset className={classNames(styles.editor, className)} aria-label={label} onKeyDown={onKeyDown}>
      {children}
    </fieldset>
  )
}

/** A key handler for a text field. */
export const onEnter = (submit: () => void) => (event: KeyboardEvent) => {
  if (event.key === 'Enter' && !isComposing(event)) submit()
}
