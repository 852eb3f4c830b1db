import ArrowUp from 'lucide-react/icons/arrow-up'
import Check from 'lucide-react/icons/check'
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { useStable } from '../../ground/state/latest.ts'
import { useOnce } from '../../ground/state/store.ts'
import { classNames, hasCommandModifier, IconButton } from '../../ground/ui/controls/index.ts'
import { isComposing } from '../../ground/ui/overlay/index.ts'
import styles from './MessageComposer.module.css'
import { textBudget, textOverReason } from './text-budget.ts'
import { createTypingSignal } from './typing-signal.ts'

interface MessageComposerProps {
  /** The host owns the text: it sends its own `value`, and clears it afterwards. */
  value: string
  onChange(text: string): void
  /** Never for a text that is blank or too long. */
  onSubmit(): void
  /** Also the field's accessible name. */
  placeholder: string
  maxLength: number
  autoFocus?: boolean
  sendLabel?: 'Send' | 'Save'
  /** Stands above the field, inside the frame. */
  banner?: ReactNode
  onTypingChange?(isTyping: boolean): void
  /** Up in an empty field; answers whether there was a message to edit. */
  onEditLast?(): boolean
  /** Escape. */
  onCancel?(): void
  focusRef?: Ref<() => void>
  submitRef?: Ref<() => void>
}

const SEND_ICON = { Send: ArrowUp, Save: Check }

/** The page's one message editor: under a thread, and in a row that is being edited. */
export function MessageComposer(props: MessageComposerProps) {
  const { value, placeholder, maxLength, autoFocus, sendLabel = 'Send', onEditLast, onCancel } = props
  const field = useRef<HTMLTextAreaElement>(null)
  const counterId = useId()
  const typing = useTypingSignal(props.onTypingChange)
  const { length, over, showCounter } = textBudget(value, maxLength)
  const canSubmit = length > 0 && over === 0

  const focus = useStable(() => field.current?.focus())
  const submit = useStable(() => {
    if (!canSubmit) return
    props.onSubmit()
    typing.stop()
  })
  useImperativeHandle(props.focusRef, () => focus, [focus])
  useImperativeHandle(props.submitRef, () => submit, [submit])
  useLayoutEffect(() => {
    if (!autoFocus || !field.current) return
    field.current.selectionStart = field.current.value.length
    field.current.focus()
  }, [autoFocus])

  /** Answers whether the key was the composer's. */
  function take(event: KeyboardEvent): boolean {
    if (isComposing(event) || event.shiftKey) return false
    if (event.key === 'ArrowUp') return value === '' && !hasCommandModifier(event) && (onEditLast?.() ?? false)
    const action = { Enter: submit, Escape: onCancel }[event.key]
    action?.()
    return action !== undefined
  }

  return (
    <div className={styles.composer}>
      {props.banner}
      {showCounter && (
        <p id={counterId} className={classNames(styles.counter, over > 0 && styles.over)}>
          {over > 0 && <span className="cut">{textOverReason(over)} </span>}
          <span className={styles.count}>{`${length} / ${maxLength}`}</span>
        </p>
      )}
      <span className="sr" aria-live="polite">
        {over > 0 && 'Message too long. Shorten it to send.'}
      </span>
      <div className={styles.inputRow}>
        <textarea
          ref={field}
          className={classNames('composer-editable', styles.field)}
          rows={1}
          dir="auto"
          value={value}
          placeholder={placeholder}
          aria-label={placeholder}
          aria-invalid={over > 0 || undefined}
          aria-describedby={showCounter ? counterId : undefined}
          onChange={({ target }) => {
            props.onChange(target.value)
            typing.edited(target.value)
          }}
          onKeyDown={(event) => take(event) && event.preventDefault()}
        />
        <IconButton
          icon={SEND_ICON[sendLabel]}
          label={sendLabel}
          title={over > 0 ? textOverReason(over) : sendLabel}
          className={styles.send}
          disabled={!canSubmit}
          onClick={() => {
            focus()
            submit()
          }}
        />
      </div>
    </div>
  )
}

function useTypingSignal(onTypingChange: MessageComposerProps['onTypingChange']) {
  const report = useStable((isTyping: boolean) => onTypingChange?.(isTyping))
  const signal = useOnce(() => createTypingSignal(systemClock, report))
  useEffect(() => signal.stop, [signal])
  return signal
}
