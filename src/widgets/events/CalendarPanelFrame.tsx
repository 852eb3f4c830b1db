import ChevronLeft from 'lucide-react/icons/chevron-left'
import X from 'lucide-react/icons/x'
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from 'react'
import { IconButton } from '../../ground/ui/controls/index.ts'
import { startsWords } from '../../ground/ui/overlay/index.ts'
import { PANES, PaneSeam, paneStyle, type Seam } from '../../ground/ui/panes/index.ts'
import styles from './CalendarPanelFrame.module.css'

interface CalendarPanelFrameProps {
  title: string
  lead?: ReactNode
  /** Names what the panel shows. Close takes the focus whenever it changes. */
  focusKey: string
  back?: { label: string; onBack(): void }
  width?: number
  seam?: Seam
  /** It holds a form. What is typed as soon as it opens is for its first field, if that is empty. */
  isForm?: boolean
  onClose(): void
  children?: ReactNode
}

export function CalendarPanelFrame(props: CalendarPanelFrameProps) {
  const { title, lead, focusKey, back, width = PANES.calPanel.default, seam, isForm, onClose, children } = props
  const id = useId()
  const close = useRef<HTMLButtonElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const isUntouched = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new page takes the focus
  useEffect(() => {
    close.current?.focus()
    isUntouched.current = true
  }, [focusKey])

  function typeIntoForm(event: KeyboardEvent) {
    const field = isForm && isUntouched.current && body.current?.querySelector('input')
    if (!field || field.value || !startsWords(event.nativeEvent)) return
    event.stopPropagation() // the letters that choose a view
    field.focus()
  }
  const leaveClose = () => {
    isUntouched.current = document.activeElement === close.current // as when another window is in front
  }

  return (
    <section id={id} className={styles.panel} style={paneStyle(width)} aria-label={title}>
      {seam && <PaneSeam api={seam} edge="start" label="Resize calendar panel" controls={id} />}
      <header className={styles.head}>
        {back && <IconButton icon={ChevronLeft} label={`Back to ${back.label}`} onClick={() => back.onBack()} />}
        <h2>
          {lead}
          <span className="cut" title={title}>
            {title}
          </span>
        </h2>
        <IconButton
          ref={close}
          icon={X}
          label="Close"
          onClick={() => onClose()}
          onKeyDown={typeIntoForm}
          onBlur={leaveClose}
        />
      </header>
      <div ref={body} className={styles.body}>
        {children}
      </div>
    </section>
  )
}
