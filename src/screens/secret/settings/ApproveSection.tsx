/*
 * Offers the settings form in which a person types another device's code to approve it. The text
 * stays in local state until it parses as an approval code, and submitting hands it to
 * `actions.approve` through the pane's `act`.
 */
import { type FormEvent, useState } from 'react'
import { parseApprovalCode } from '../../../../shared/secret/provisioning/codes.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { PANE } from '../words.ts'
import type { SectionProps } from './pane.ts'
import styles from './settings.module.css'

const WORDS = PANE.approve

interface ApproveProps extends SectionProps {
  /** The form is disabled from then on, and can't keep the focus. */
  onStart(): void
}

export function ApproveSection({ actions, busy, act, onStart }: ApproveProps) {
  const [code, setCode] = useState('')
  // Decides both how the button looks and whether a submit goes through. The handler checks it
  // again, since the Enter key can submit the form as well.
  const ready = !busy && parseApprovalCode(code) !== null

  function submit(event: FormEvent) {
    event.preventDefault()
    if (!ready) return
    // Emptying the field does not affect the request below: `code` still holds the value from this
    // render. `onStart` comes before `act`, so the caller can react before the work begins.
    setCode('')
    onStart()
    void act(() => actions.approve({ kind: 'code', code }))
  }

  const form = (
    <form className={styles.approve} onSubmit={submit}>
      <Field
        label={WORDS.label}
        labelHidden
        placeholder={WORDS.placeholder}
        autoComplete="off"
        spellCheck={false}
        value={code}
        disabled={busy}
        onChange={(event) => setCode(event.target.value)}
      />
      <Button type="submit" variant="primary" unavailable={!ready}>
        {WORDS.approve}
      </Button>
    </form>
  )
  return (
    <SettingsSection title={WORDS.title}>
      <SettingsRow id="secretChats.approve" label={WORDS.label} hint={WORDS.hint} wide control={form} />
    </SettingsSection>
  )
}
