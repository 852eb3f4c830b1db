import type { LucideIcon } from 'lucide-react'
import type { Ref } from 'react'
import { Button, type ButtonVariant } from '../../ground/ui/controls/index.ts'

interface ActProps {
  label: string
  onAct(): unknown
  /** It ignores presses but keeps the focus, so the keyboard's place isn't lost while an action runs. */
  off?: boolean
  danger?: boolean
  primary?: boolean
  small?: boolean
  icon?: LucideIcon
  title?: string
  ariaLabel?: string
  btnRef?: Ref<HTMLButtonElement>
}

function variantOf({ primary, danger }: ActProps): ButtonVariant {
  if (primary) return danger ? 'danger' : 'primary'
  return danger ? 'ghost-danger' : 'ghost'
}

export function Act(props: ActProps) {
  const { label, onAct, off, small, icon: Icon, title, ariaLabel, btnRef } = props
  return (
    <Button
      ref={btnRef}
      type="button"
      variant={variantOf(props)}
      className={small ? 'small' : undefined}
      unavailable={off}
      title={title}
      aria-label={ariaLabel}
      onClick={() => onAct()}
    >
      {Icon && <Icon className="icon s" aria-hidden />}
      {label}
    </Button>
  )
}
