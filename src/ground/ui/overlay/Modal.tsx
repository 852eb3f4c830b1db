import X from 'lucide-react/icons/x'
import { type MouseEvent, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { useLatest, useStable } from '../../state/latest.ts'
import { classNames, IconButton } from '../controls/index.ts'
import { useBackLayer } from './back.ts'
import { isVideoFullscreen, Layer } from './Layer.tsx'
import { enterModalStack, isTopDialog, keepFocusOnTop } from './modal-stack.ts'
import { closeAllPopovers } from './open-popovers.ts'

export interface ModalProps {
  /** Called by Escape, the backdrop, the header's cross and Back. */
  onClose(): void
  ariaLabel: string
  /** Gives the dialog a header with a close button. */
  title?: ReactNode
  /** A click on the backdrop closes; true by default. Escape always does. */
  dismissable?: boolean
  /** For a dialog that demands an answer: Back does nothing, and it stays above the dialogs that open later. */
  blocksBack?: boolean
  /** Back takes a step inside the dialog instead of closing it. */
  onBack?(): void
  backLabel?: string
  keepsPopovers?: boolean
  /** `w1`, `w2` and `w3` are 360, 460 and 560 pixels wide; without one the dialog takes 780. */
  className?: string
  ariaDescribedBy?: string
  initialFocusRef?: RefObject<HTMLElement | null>
  /** Disables the header's cross only. */
  closeDisabled?: boolean
  /** The frame gives `.body` and `footer` their margins. */
  children?: ReactNode
}

/** The one dialog frame. It is open while its owner draws it, and never closes itself. */
export function Modal(props: ModalProps) {
  const { onClose, ariaLabel, title, dismissable = true, blocksBack, className, closeDisabled, children } = props
  const box = useRef<HTMLDivElement>(null)
  const backdrop = useBackdropClick(() => dismissable && onClose())

  const initialFocus = useLatest(props.initialFocusRef)
  useLayoutEffect(() => {
    const takeFocus = () => {
      if (!isTopDialog(box)) return keepFocusOnTop()
      initialFocus.current?.current?.focus()
      if (!box.current?.contains(document.activeElement)) box.current?.focus()
    }
    takeFocus()
    // It would hide the dialog, such as an incoming call, and keep the focus from it.
    if (isVideoFullscreen()) void document.exitFullscreen().then(takeFocus, takeFocus)
  }, [initialFocus])

  return (
    <Layer>
      <Opening {...props} box={box} />
      <div className={classNames('modal-backdrop', blocksBack && 'urgent')} {...backdrop}>
        <div
          ref={box}
          role="dialog"
          aria-modal="true"
          aria-label={ariaLabel}
          aria-describedby={props.ariaDescribedBy}
          tabIndex={-1}
          className={classNames('modal', className)}
        >
          {title && (
            <header>
              <h2>{title}</h2>
              <IconButton icon={X} label="Close" disabled={closeDisabled} onClick={() => onClose()} />
            </header>
          )}
          {children}
        </div>
      </div>
    </Layer>
  )
}

/** Drawn before the content: it records the focus before a field takes it, and a nested dialog stacks above. */
function Opening({ box, ...dialog }: ModalProps & { box: RefObject<HTMLElement | null> }) {
  const { onClose, onBack, blocksBack } = dialog
  const label = onBack ? dialog.backLabel : `Close ${dialog.ariaLabel}`
  useBackLayer(true, blocksBack ? 'block' : 'modal', blocksBack ? null : (onBack ?? onClose), label)

  const close = useStable(onClose)
  const keepsPopovers = useLatest(dialog.keepsPopovers)
  useLayoutEffect(() => {
    // First, so that a popover hands the focus to its opener, which is then where this dialog returns it.
    if (!keepsPopovers.current) closeAllPopovers()
    return enterModalStack(box, close, blocksBack)
  }, [box, close, blocksBack, keepsPopovers])
  return null
}

/** Only a click that both begins and ends on the backdrop counts: a text selection may be released over it. */
export function useBackdropClick(onClick: () => void) {
  const wholeClick = useRef(false)
  const isOnBackdrop = (event: MouseEvent) => event.target === event.currentTarget
  return {
    onMouseDownCapture(event: MouseEvent) {
      wholeClick.current = isOnBackdrop(event)
    },
    onMouseUpCapture(event: MouseEvent) {
      wholeClick.current &&= isOnBackdrop(event)
    },
    onClick(event: MouseEvent) {
      event.stopPropagation() // the row or button that drew the dialog was not clicked
      if (wholeClick.current && isOnBackdrop(event)) onClick()
      wholeClick.current = false
    },
  }
}
