import type { LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Button } from './Button.tsx'
import { classNames } from './class-names.ts'

interface IconButtonProps extends Omit<ComponentProps<typeof Button>, 'variant' | 'loading'> {
  icon: LucideIcon
  /** The accessible name, and the tooltip unless there is a `title`. */
  label: string
  small?: boolean
  danger?: boolean
}

export function IconButton({ icon: Icon, label, small, danger, className, children, ...attributes }: IconButtonProps) {
  return (
    <Button
      type="button"
      className={classNames('icon-btn', small && 'small', danger && 'danger', className)}
      aria-label={label}
      title={label}
      {...attributes}
    >
      <Icon className={classNames('icon', small && 's')} aria-hidden />
      {children}
    </Button>
  )
}
