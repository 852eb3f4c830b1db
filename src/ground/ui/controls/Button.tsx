import LoaderCircle from 'lucide-react/icons/loader-circle'
import type { ComponentProps, MouseEvent } from 'react'
import { classNames } from './class-names.ts'

const VARIANT_CLASS = {
  primary: 'primary',
  ghost: 'ghost',
  danger: 'primary danger',
  'ghost-danger': 'ghost danger',
  neutral: '',
} as const

export type ButtonVariant = keyof typeof VARIANT_CLASS

interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant
  /** Busy: disabled, with a turning icon before the label. */
  loading?: boolean
  /** Looks disabled and ignores presses, but keeps the focus and its place in the Tab order, even while `loading`. */
  unavailable?: boolean
  /** Ignores the second click of a double click: for what is sent once, and where the first click changes the button. */
  singleClick?: boolean
}

// Without the default action, a submit button doesn't send its form either.
const refuse = (event: MouseEvent) => event.preventDefault()

export function Button({
  variant = 'neutral',
  loading = false,
  unavailable = false,
  singleClick = false,
  disabled,
  className,
  onClick,
  children,
  ...attributes
}: ButtonProps) {
  return (
    <button
      className={classNames(VARIANT_CLASS[variant], className)}
      disabled={disabled || (loading && !unavailable)}
      aria-disabled={unavailable || undefined}
      aria-busy={loading || undefined}
      onClick={(event) => (unavailable || (singleClick && event.detail > 1) ? refuse(event) : onClick?.(event))}
      {...attributes}
    >
      {loading && <LoaderCircle className="icon spin" aria-hidden />}
      {children}
    </button>
  )
}
