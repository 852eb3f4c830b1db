import type { ReactNode } from 'react'
import { classNames } from '../controls/index.ts'

interface SettingsListProps {
  label: string
  className?: string
  children?: ReactNode
}

export function SettingsList({ label, className, children }: SettingsListProps) {
  return (
    <ul className={classNames('settings-list', className)} aria-label={label}>
      {children}
    </ul>
  )
}

interface SettingsListItemProps {
  /** For a `LongList`, which brings the list's items itself. */
  as?: 'div'
  /** An avatar or a glyph. */
  lead?: ReactNode
  title: ReactNode
  meta?: ReactNode
  /** A destructive one goes last. */
  actions?: ReactNode
  current?: boolean
  className?: string
  data?: Record<`data-${string}`, string | undefined>
  /** A full-width line under the item. */
  children?: ReactNode
}

export function SettingsListItem(props: SettingsListItemProps) {
  const { as: Item = 'li', lead, title, meta, actions, current, className, data, children } = props
  return (
    <Item className={classNames('settings-item', current && 'current', className)} {...data}>
      {lead}
      <div className="grow">
        <div className="title">{title}</div>
        {meta && <div className="meta">{meta}</div>}
      </div>
      {actions && <div className="actions">{actions}</div>}
      {children && <div className="below">{children}</div>}
    </Item>
  )
}
