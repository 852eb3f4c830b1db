import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { focusIfDropped } from '../../../../ground/ui/overlay/index.ts'
import styles from './devices.module.css'

/** Takes the focus when the button that had it is removed, so that the keyboard carries on from here. */
export function FocusKeeper({ live, children }: { live?: boolean; children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null)
  // Read while drawing: afterwards the button is gone.
  const hadFocus = box.current?.contains(document.activeElement)
  useLayoutEffect(() => {
    if (hadFocus) focusIfDropped(box.current)
  })
  return (
    <div ref={box} tabIndex={-1} className={styles.keeper} aria-live={live ? 'polite' : undefined}>
      {children}
    </div>
  )
}
