import { type ReactNode, type RefObject, useLayoutEffect, useState } from 'react'
import { useCoversConversation } from '../../state/covered.ts'
import { useStable } from '../../state/latest.ts'
import { classNames } from '../controls/index.ts'
import { useBackLayer } from './back.ts'
import { endAll, listen } from './events.ts'
import { Layer } from './Layer.tsx'
import { useBackdropClick } from './Modal.tsx'
import { enterModalStack, isTopDialog } from './modal-stack.ts'
import { useFamily, useMembership } from './open-popovers.ts'

interface ViewerProps {
  box: RefObject<HTMLDivElement | null>
  ariaLabel: string
  className?: string
  /** Called by Escape, Back and a click beside the content. */
  onClose(): void
  /** Gets every other key that nobody has claimed, ahead of the page. */
  onKey(event: KeyboardEvent): void
  children: ReactNode
}

/** A dark dialog that fills the window. A popover that it was opened from stays open behind it. */
export function Viewer({ box, ariaLabel, className, onClose, onKey, children }: ViewerProps) {
  const close = useStable(onClose)
  const backdrop = useBackdropClick(close)
  const [element, setElement] = useState<Element | null>(null)
  useMembership(useFamily(), element)
  useBackLayer(true, 'viewer', close, 'Close viewer')
  useCoversConversation(close)

  const takeKey = useStable((event: KeyboardEvent) => {
    if (!isTopDialog(box)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      close()
    } else if (!event.defaultPrevented) onKey(event)
  })
  useLayoutEffect(() => {
    const leave = endAll(enterModalStack(box, close), listen(window, 'keydown', takeKey, true))
    setElement(box.current)
    box.current?.focus()
    return leave
  }, [box, close, takeKey])

  return (
    <Layer>
      <div
        ref={box}
        role="dialog"
        aria-modal="true"
        aria-label={ariaLabel}
        tabIndex={-1}
        data-theme="dark"
        className={classNames('viewer', className)}
        {...backdrop}
      >
        {children}
      </div>
    </Layer>
  )
}
