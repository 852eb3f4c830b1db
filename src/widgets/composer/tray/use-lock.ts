import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { useEffect, useRef } from 'react'

/** Keeps the text as it is while `locked`. That costs the editor the focus, which it takes back unless it is in use. */
export function useLock(locked: boolean, focus: () => void): void {
  const [editor] = useLexicalComposerContext()
  const wasLocked = useRef(false)

  useEffect(() => {
    editor.setEditable(!locked)
    const unlocks = wasLocked.current && !locked
    wasLocked.current = locked
    if (!unlocks) return
    // The field can take the focus only once it is drawn as editable.
    const frame = requestAnimationFrame(() => document.activeElement === document.body && focus())
    return () => cancelAnimationFrame(frame)
  }, [editor, locked, focus])
}
