import ChevronDown from 'lucide-react/icons/chevron-down'
import ChevronRight from 'lucide-react/icons/chevron-right'
import { type ComponentProps, type ReactNode, useId } from 'react'
import { Button, Segmented, type SegmentedOption } from '../../../../ground/ui/controls/index.ts'
import styles from './ai.module.css'

/** Stands in place of a list that is loading or empty. */
export const ListStatus = ({ children = 'Loading…' }: { children?: string }) => (
  <p role="status" className={styles.hint}>
    {children}
  </p>
)

interface DisclosureProps extends ComponentProps<typeof Button> {
  open: boolean
  /** The id of what it opens. */
  controls: string
}

export function Disclosure({ open, controls, children, ...button }: DisclosureProps) {
  const Chevron = open ? ChevronDown : ChevronRight
  return (
    <Button
      type="button"
      variant="ghost"
      className="small"
      aria-expanded={open}
      aria-controls={open ? controls : undefined}
      {...button}
    >
      <Chevron className="icon s" aria-hidden />
      {children}
    </Button>
  )
}

interface ChoiceProps<Value> {
  label: string
  hint?: ReactNode
  options: readonly SegmentedOption<Value>[]
  value: NoInfer<Value>
  onPick(value: NoInfer<Value>): void
}

export function Choice<Value extends string>({ label, hint, ...choice }: ChoiceProps<Value>) {
  const id = useId()
  return (
    <div className={styles.choice}>
      <span id={id}>{label}</span>
      <Segmented<Value> labelledBy={id} describedBy={hint ? `${id}-hint` : undefined} {...choice} />
      {hint && (
        <p id={`${id}-hint`} className={styles.hint}>
          {hint}
        </p>
      )}
    </div>
  )
}
