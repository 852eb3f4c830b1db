import { useEffect, useRef, useState } from 'react'

/**
 * For a place whose controls are exchanged when it opens and closes. Give `focusRef` to one control of each set: it
 * takes the focus after a change, never at the first draw.
 */
export function useOpen() {
  const [open, setOpen] = useState(false)
  const target = useRef<HTMLElement | null>(null)
  const drawn = useRef(open)
  useEffect(() => {
    if (drawn.current !== open) target.current?.focus()
    drawn.current = open
  }, [open])
  const focusRef = (element: HTMLElement | null) => {
    target.current = element
  }
  return { open, setOpen, focusRef }
}
