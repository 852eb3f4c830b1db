import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { focusIfDropped } from './focus.ts'

const PLAIN = { minWidth: 0, outline: 'none' }

interface FocusKeeperProps {
  live?: boolean
  className?: string
  children: ReactNode
}

/** Takes the focus when the button that had it is removed, so that the keyboard carries on from here. */
export function FocusKeeper({ live, className, children }: FocusKeeperProps) {
  const box = useRef<HTMLDivElement>(null)
  // Read while drawing: afterwards the button is gone.
  const hadFocus = box.current?.contains(document.activeElement)
  useLayoutEffect(() => {
    if (hadFocus) focusIfDropped(box.current)
  })
  return (
    <div ref={box} tabIndex={-1} className={className} style={PLAIN} aria-live={live ? 'polite' : undefined}>
      {children}
    </div>
  )
}
