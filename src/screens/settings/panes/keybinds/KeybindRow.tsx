/*
 * Draws the row of one shortcut, with a button that shows the key and starts or cancels the
 * capture, and another that clears it. The row holds no binding and no capture state: it reports
 * clicks through its callbacks and shows what the props then say. It doesn't listen for the key
 * itself.
 */
import X from 'lucide-react/icons/x'
import { useId, useRef } from 'react'
import { Button, classNames, IconButton } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'
import styles from './KeybindRow.module.css'

interface KeybindRowProps {
  id: string
  label: string
  hint?: string
  /** Absent while nothing is bound. */
  keyLabel?: string
  /**
   * Owned by the parent, so the row changes its look only when this prop comes back changed.
   */
  capturing: boolean
  /**
   * Gets the state that is wanted, not a toggle. Losing focus sends false, and only during a
   * capture.
   */
  onCapture(on: boolean): void
  onClear(): void
}

export function KeybindRow({ id, label, hint, keyLabel, capturing, onCapture, onClear }: KeybindRowProps) {
  const keyButton = useRef<HTMLButtonElement>(null)
  const hintId = useId()
  const bound = keyLabel ? <kbd>{keyLabel}</kbd> : <span className={styles.unset}>Not set</span>

  // Clearing takes the key label away, which disables the Clear button. A disabled button can't
  // keep the keyboard focus, so it moves to the key button beside it.
  const clear = () => {
    onClear()
    keyButton.current?.focus()
  }

  return (
    <SettingsRow
      id={id}
      label={label}
      hint={hint}
      hintId={hintId}
      control={
        <>
          <Button
            variant="ghost"
            ref={keyButton}
            className={classNames(styles.key, capturing && styles.capturing)}
            aria-label={`${label}: ${capturing ? 'press a key' : (keyLabel ?? 'not set')}`}
            aria-describedby={hint && hintId}
            title={capturing ? 'Press a key… (Esc to cancel)' : 'Click to rebind'}
            onClick={() => onCapture(!capturing)}
            // Otherwise the first letter typed into the search box would become the shortcut.
            onBlur={() => capturing && onCapture(false)}
          >
            {capturing ? 'Press a key…' : bound}
          </Button>
          <IconButton
            icon={X}
            label={`Clear ${label} binding`}
            title="Clear"
            small
            disabled={!keyLabel}
            onClick={clear}
          />
        </>
      }
    />
  )
}
