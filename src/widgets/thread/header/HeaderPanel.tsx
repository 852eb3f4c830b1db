import type { LucideIcon } from 'lucide-react'
import { type ComponentProps, type MouseEvent, type ReactNode, useState } from 'react'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { Popover, usePopover } from '../../../ground/ui/overlay/index.ts'
import styles from './panels.module.css'

interface HeaderPanelProps {
  icon: LucideIcon
  title: string
  /** The button's name, where it isn't the title. */
  label?: string
  children(close: () => void): ReactNode
}

/** A header button and the panel that it opens. The focus moves in only when the keyboard opened it. */
export function HeaderPanel({ icon: Icon, title, label = title, children }: HeaderPanelProps) {
  const { isOpen, close, trigger, popover } = usePopover()
  const [byKeyboard, setByKeyboard] = useState(false)

  function toggle(event: MouseEvent) {
    setByKeyboard(event.detail === 0)
    trigger.onClick(event)
  }

  return (
    <>
      <IconButton
        {...trigger}
        icon={Icon}
        label={label}
        title={title}
        className={classNames(isOpen && 'active')}
        onClick={toggle}
      />
      <Popover {...popover} gap={6} className={styles.panel} aria-label={title} autoFocus={byKeyboard}>
        <h3 className={styles.heading}>
          <Icon className="icon s" aria-hidden />
          {title}
        </h3>
        {children(close)}
      </Popover>
    </>
  )
}

/** The part of a panel that scrolls. It takes the focus also while it holds no button. */
export const PanelBody = (props: ComponentProps<'div'>) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
  <div {...props} className={styles.body} tabIndex={0} />
)

export const PanelNote = ({ children }: { children: ReactNode }) => <div className={styles.note}>{children}</div>
