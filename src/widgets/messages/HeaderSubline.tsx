import type { ReactNode } from 'react'
import { classNames } from '../../ground/ui/controls/index.ts'

interface HeaderSublineProps {
  className?: string
  /** Takes the place of the content, for the eye only: the thread announces typing elsewhere. */
  typing?: string | null
  title?: string
  children?: ReactNode
}

export function HeaderSubline({ className, typing, title, children }: HeaderSublineProps) {
  if (!typing) {
    return (
      <span className={className} title={title}>
        {children}
      </span>
    )
  }
  return (
    <span className={classNames(className, 'thread-header-typing')}>
      <span className="cut" aria-hidden>
        {typing}
      </span>
      <span className="sr">{children}</span>
    </span>
  )
}
