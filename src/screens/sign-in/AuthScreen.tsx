/*
 * Draws the signed-out screen for signing in, signing up and asking for a password reset.
 * useAuthForm holds the form and its rules: the fields send their edits to it, the buttons start
 * its requests, and the links below the form switch its mode, which in turn picks the words and
 * the fields. The sign-out notice comes from the session, errors and other notices from the form.
 * The server address stands outside the form because it has a form of its own, and forms cannot be
 * nested.
 */
import { type FormEvent, useRef } from 'react'
import type { Auth, ServerApi } from '../../domains/session/index.ts'
import { Button, classNames, StatusLine } from '../../ground/ui/controls/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { SignedOutResets } from '../secret/index.ts'
import { AuthFields } from './AuthFields.tsx'
import styles from './AuthScreen.module.css'
import { ServerAddress } from './ServerAddress.tsx'
import { SignInFrame } from './SignInFrame.tsx'
import { type Mode, useAuthForm } from './use-auth-form.ts'

/**
 * The check against Mode makes a mode without words a compile error.
 */
const WORDS = {
  'sign-in': { subtitle: 'Welcome back', submit: 'Sign in' },
  'sign-up': { subtitle: 'Create your account', submit: 'Create account' },
  reset: { subtitle: 'Reset your password', submit: 'Send reset link' },
} as const satisfies Record<Mode, object>

export function AuthScreen({ auth, serverApi }: { auth: Auth; serverApi: ServerApi }) {
  const { form, complete, edit, switchTo, submit, resend } = useAuthForm(auth)
  const { mode, running } = form
  const emailRef = useRef<HTMLInputElement>(null)
  // Hidden in the other modes but not cleared, so it shows again on the way back to sign-in for as
  // long as the session holds it.
  const signOutNotice = mode === 'sign-in' ? auth.signOutNotice : null

  const onSubmit = (event: FormEvent) => {
    // The browser would otherwise submit the form itself and load the page anew.
    event.preventDefault()
    submit()
  }
  const onResend = () => {
    emailRef.current?.focus() // the button goes away, and would take the focus with it
    resend()
  }

  // The key mounts the fields anew for each mode, which moves the focus to the first one and hides
  // a revealed password. The alert and the status lines are drawn even when they have nothing to
  // say, because screen readers reliably announce a text only when it appears in a region that was
  // already there.
  return (
    <SignInFrame subtitle={WORDS[mode].subtitle} className={classNames(mode === 'sign-up' && styles.signUp)}>
      <form className={styles.form} aria-label={WORDS[mode].subtitle} noValidate onSubmit={onSubmit}>
        <AuthFields key={mode} form={form} onEdit={edit} emailRef={emailRef} />
        <LazyIsland>
          <SignedOutResets serverUrl={serverApi.value} />
        </LazyIsland>
        <StatusLine className={classNames(signOutNotice && 'note warn', styles.message)}>{signOutNotice}</StatusLine>
        <div role="alert" className={classNames('live-region', form.error && 'note error')}>
          {form.error}
        </div>
        <StatusLine className={classNames(form.notice && 'note ok', styles.message)}>{form.notice}</StatusLine>
        {form.offersResend && (
          <Button type="button" variant="ghost" className="wide" disabled={!form.email.trim()} onClick={onResend}>
            Resend verification email
          </Button>
        )}
        <Button
          type="submit"
          variant="primary"
          className="wide"
          disabled={!complete}
          loading={running}
          unavailable={running}
        >
          {running ? 'Working…' : WORDS[mode].submit}
        </Button>
      </form>
      <OtherWays mode={mode} onSwitch={switchTo} />
      <ServerAddress server={serverApi} onSignOut={auth.logout} />
    </SignInFrame>
  )
}

function OtherWays({ mode, onSwitch }: { mode: Mode; onSwitch(mode: Mode): void }) {
  const link = (to: Mode, label: string) => (
    <button key={label} type="button" className={classNames('link', styles.link)} onClick={() => onSwitch(to)}>
      {label}
    </button>
  )
  // Reset and sign-up lead back to sign-in and not to each other; sign-in leads to both.
  if (mode === 'reset') return link('sign-in', 'Back to sign in')
  if (mode === 'sign-up') {
    return (
      <>
        {link('sign-in', 'Already have an account? Sign in')}
        <p className={styles.finePrint}>
          You’ll get a unique handle like <b>Dovrail#1234</b> so friends can add you — your display name doesn’t have to
          be unique. We only use your email for verification and password resets.
        </p>
      </>
    )
  }
  return (
    <>
      {link('reset', 'Forgot password?')}
      <div className={styles.divider}>New here?</div>
      <Button type="button" variant="ghost" className="wide" onClick={() => onSwitch('sign-up')}>
        Create an account
      </Button>
    </>
  )
}
