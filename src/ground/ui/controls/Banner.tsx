import type { LucideIcon } from 'lucide-react'
import CircleAlert from 'lucide-react/icons/circle-alert'
import CircleCheck from 'lucide-react/icons/circle-check'
import Info from 'lucide-react/icons/info'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import X from 'lucide-react/icons/x'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { IconButton } from './IconButton.tsx'
import { StatusLine } from './StatusLine.tsx'

const TONE_ICON = { info: Info, ok: CircleCheck, warn: TriangleAlert, error: CircleAlert }

type BannerTone = keyof typeof TONE_ICON

interface BannerProps {
  tone?: BannerTone
  icon?: LucideIcon
  /** Buttons with the class "small", after the text. */
  actions?: ReactNode
  onDismiss?(): void
  dismissLabel?: string
  className?: string
  children: ReactNode
}

/** A strip under the title bar. Its text is spoken politely, when it appears and when it changes. */
export function Banner(props: BannerProps) {
  const { tone = 'info', actions, onDismiss, dismissLabel = 'Dismiss', className, children } = props
  const Icon = props.icon ?? TONE_ICON[tone]
  return (
    <div className={classNames('banner', tone, className)}>
      <Icon className="icon" aria-hidden />
      <StatusLine className="text">{children}</StatusLine>
      {actions}
      {onDismiss && <IconButton icon={X} label={dismissLabel} small onClick={onDismiss} />}
    </div>
  )
}
