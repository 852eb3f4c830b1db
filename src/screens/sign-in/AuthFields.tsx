/*
 * Draws the input fields for the current mode of the sign-in form and reports each edit as a
 * partial form. The values live with the caller; the one state kept here is whether the password
 * is revealed. Sign-up adds a display name and an invite code, a reset needs no password, and
 * staying signed in is offered at sign-in alone. Autofocus works only on mounting, so the caller
 * has to mount the fields anew for each mode.
 */
import Eye from 'lucide-react/icons/eye'
import EyeOff from 'lucide-react/icons/eye-off'
import { type Ref, useState } from 'react'
import { FAKE_TAG_NAME_PROBLEM, fakesTagAsNewName } from '../../../shared/display-name.ts'
import { MIN_PASSWORD_LEN } from '../../../shared/limits.ts'
import { Field, IconButton } from '../../ground/ui/controls/index.ts'
import styles from './AuthScreen.module.css'
import type { AuthForm } from './use-auth-form.ts'

interface FieldsProps {
  form: AuthForm
  onEdit(changes: Partial<AuthForm>): void
}

/** The fields of one mode. The first takes the focus when they appear. */
export function AuthFields({ form, onEdit, emailRef }: FieldsProps & { emailRef: Ref<HTMLInputElement> }) {
  const signingUp = form.mode === 'sign-up'
  return (
    <>
      {signingUp && (
        <Field
          className={styles.field}
          label="Display name"
          placeholder="How friends see you (e.g. Dovrail)"
          autoComplete="nickname"
          spellCheck={false}
          autoFocus
          value={form.displayName}
          error={fakesTagAsNewName(form.displayName) && FAKE_TAG_NAME_PROBLEM}
          onChange={(event) => onEdit({ displayName: event.target.value })}
        />
      )}
      <Field
        ref={emailRef}
        className={styles.field}
        label="Email"
        type="email"
        placeholder="you@example.com"
        autoComplete="email"
        autoCapitalize="none"
        spellCheck={false}
        autoFocus={!signingUp}
        value={form.email}
        onChange={(event) => onEdit({ email: event.target.value })}
      />
      {form.mode !== 'reset' && <PasswordField form={form} onEdit={onEdit} />}
      {signingUp && (
        <Field
          className={styles.field}
          label="Invite code"
          placeholder="If this server is invite-only"
          autoComplete="off"
          spellCheck={false}
          value={form.inviteCode}
          onChange={(event) => onEdit({ inviteCode: capitalize(event.target) })}
        />
      )}
      {form.mode === 'sign-in' && (
        <label className="check">
          <input
            type="checkbox"
            checked={form.remember}
            onChange={(event) => onEdit({ remember: event.target.checked })}
          />
          Keep me signed in on this device
        </label>
      )}
    </>
  )
}

function PasswordField({ form: { mode, password }, onEdit }: FieldsProps) {
  // Mounting the field anew hides the password again, so a revealed one does not stay readable
  // after a change of mode.
  const [revealed, setRevealed] = useState(false)
  const isNew = mode === 'sign-up'
  // Only a new password that has been started is measured. An empty field stays quiet, and at
  // sign-in the length of an existing password is not commented on. With a minimum of 8, seven
  // characters give the hint 7/8.
  const tooShort = isNew && password !== '' && password.length < MIN_PASSWORD_LEN
  return (
    <Field
      className={styles.field}
      label="Password"
      type={revealed ? 'text' : 'password'}
      placeholder={isNew ? `At least ${MIN_PASSWORD_LEN} characters` : undefined}
      autoComplete={isNew ? 'new-password' : 'current-password'}
      autoCapitalize="none"
      spellCheck={false}
      value={password}
      hint={tooShort && `${password.length}/${MIN_PASSWORD_LEN} — at least ${MIN_PASSWORD_LEN} characters`}
      onChange={(event) => onEdit({ password: event.target.value })}
      action={
        <IconButton
          small
          icon={revealed ? EyeOff : Eye}
          label={revealed ? 'Hide password' : 'Show password'}
          onClick={() => setRevealed(!revealed)}
        />
      }
    />
  )
}

/** In the field itself: a value that React changes sends the caret to the end. */
function capitalize(input: HTMLInputElement): string {
  // The selection is read first, because writing the value moves the caret.
  const { value, selectionStart, selectionEnd } = input
  // Nothing to change, which includes an empty field, so the caret is left alone.
  if (value === value.toUpperCase()) return value
  // Written before the edit is reported, so React later finds the field already holding the value
  // it is given and does not touch it. Typing b between A and C gives AbC with the caret at 2; it
  // becomes ABC with the caret still at 2, and the next character lands after the B.
  input.value = value.toUpperCase()
  input.setSelectionRange(selectionStart, selectionEnd)
  return input.value
}
