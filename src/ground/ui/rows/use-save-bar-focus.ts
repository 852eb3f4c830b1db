import { useLayoutEffect, useRef } from 'react'

type Answer = 'primary' | 'secondary'

const focus = (element: HTMLElement | null) => element?.focus({ preventScroll: true })
const isFocusLost = () => !document.activeElement || document.activeElement === document.body

function isFocusNear(element: HTMLElement | null): boolean {
  const surroundings = element?.closest('dialog, [role="dialog"], [role="alertdialog"]') ?? document.body
  return !isFocusLost() && surroundings.contains(document.activeElement)
}

/** The save bar's buttons can be removed while they have the focus; this moves the focus to a sensible place. */
export function useSaveBarFocus({ dirty, held, warning }: { dirty: boolean; held: boolean; warning: boolean }) {
  const refs = {
    keep: useRef<HTMLButtonElement>(null),
    primary: useRef<HTMLButtonElement>(null),
    secondary: useRef<HTMLButtonElement>(null),
    status: useRef<HTMLDivElement>(null),
  }
  const before = useRef({ dirty: false, held: false })
  const promised = useRef<Answer>(null)
  const safeAnswer: Answer = warning ? 'secondary' : 'primary'

  useLayoutEffect(() => {
    const was = before.current
    const next = promised.current && refs[promised.current].current
    before.current = { dirty, held }
    if (!held || !was.held) promised.current = null

    if (held && !was.held) focus(refs.keep.current)
    else if (next) focus(next)
    else if (dirty && was.held && !held && !isFocusNear(refs.status.current)) focus(refs[safeAnswer].current)
    else if (was.dirty && !dirty && isFocusLost()) focus(refs.status.current)
  })

  const focusAfterDraw = (answer: Answer) => {
    promised.current = answer
  }
  return { refs, safeAnswer, focusAfterDraw }
}
