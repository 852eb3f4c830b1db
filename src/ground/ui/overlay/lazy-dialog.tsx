import { type ComponentType, useLayoutEffect, useRef } from 'react'
import { type LazyScreen, lazyScreen } from '../../state/lazy-screen.tsx'
import { canTakeFocusBack, giveFocusBack } from './focus.ts'
import { isTextField } from './keys.ts'
import { noteRequest } from './last-input.ts'

/** A dialog whose code loads on first use. What is typed meanwhile is meant for its first field, and gets there. */
export const lazyDialog = <Props extends object>(
  importDialog: () => Promise<ComponentType<Props>>,
): LazyScreen<Props> => lazyScreen(importDialog, FieldToCome)

function FieldToCome() {
  const input = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    const early = input.current
    const opener = document.activeElement
    early?.focus({ preventScroll: true })
    return () => {
      if (!early || document.activeElement !== early) return
      // The dialog takes the focus in this same draw, and returns it to where it finds it.
      if (canTakeFocusBack(opener)) giveFocusBack(opener, { preventScroll: true })
      noteRequest()
      queueMicrotask(() => handOn(early.value, opener))
    }
  }, [])
  return <input ref={input} className="sr" aria-label="Opening…" />
}

/** If the dialog has failed to load, the focus is back where it was, and the words are nobody's. */
function handOn(words: string, opener: Element | null) {
  const field = document.activeElement
  if (words && field !== opener && isTextField(field)) document.execCommand('insertText', false, words)
}
