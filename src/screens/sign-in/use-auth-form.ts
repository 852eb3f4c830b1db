import { useEffect, useRef, useState } from 'react'
import { fakesTagAsNewName } from '../../../shared/display-name.ts'
import { MIN_PASSWORD_LEN } from '../../../shared/limits.ts'
import { type Auth, loginErrorMessage, signupFailureText } from '../../domains/session/index.ts'

export type Mode = 'sign-in' | 'sign-up' | 'reset'

/** The result of the last request. */
interface Feedback {
  running: boolean
  error: string | null
  notice: string | null
  offersResend: boolean
}

export interface AuthForm extends Feedback {
  mode: Mode
  displayName: string
  email: string
  password: string
  inviteCode: string
  remember: boolean
}

type Changes = Partial<AuthForm>

const NO_FEEDBACK: Feedback = { running: false, error: null, notice: null, offersResend: false }
const NO_SECRETS = { password: '', inviteCode: '' }
const BLANK: AuthForm = { ...NO_FEEDBACK, ...NO_SECRETS, mode: 'sign-in', displayName: '', email: '', remember: true }

function isComplete({ mode, displayName, email, password }: AuthForm): boolean {
  if (!email.trim()) return false
  if (mode === 'sign-in') return password !== ''
  if (mode === 'reset') return true
  return displayName.trim() !== '' && !fakesTagAsNewName(displayName) && password.length >= MIN_PASSWORD_LEN
}

type Request = (auth: Auth, form: AuthForm) => Promise<Changes>

const SUBMIT: Record<Mode, Request> = {
  async 'sign-in'(auth, { email, password, remember }) {
    const outcome = await auth.login(email.trim(), password, remember)
    if (outcome.ok) return {}
    return { error: loginErrorMessage(outcome.error), offersResend: outcome.error === 'email-unverified' }
  },
  async 'sign-up'(auth, { displayName, email, password, inviteCode }) {
    const outcome = await auth.signup(displayName.trim(), email.trim(), password, inviteCode)
    if (!outcome.ok) return { error: signupFailureText(outcome.error) }
    return { ...NO_SECRETS, mode: 'sign-in', notice: 'Account created — check your email to verify, then sign in.' }
  },
  async reset(auth, { email }) {
    const outcome = await auth.requestReset(email.trim())
    if (!outcome.ok) return { error: loginErrorMessage(outcome.error) }
    return { notice: 'If that email has an account, a reset link is on its way.' }
  },
}

const resendVerification: Request = async (auth, { email }) => {
  const outcome = await auth.requestVerify(email.trim())
  if (!outcome.ok) return { error: loginErrorMessage(outcome.error), offersResend: true }
  return { notice: 'If that account still needs verifying, a new link is on its way.' }
}

export function useAuthForm(auth: Auth) {
  const [form, setForm] = useState(BLANK)
  const awaited = useRef<Promise<Changes> | null>(null)
  const edit = (changes: Changes) => setForm((before) => ({ ...before, ...changes }))

  /** An answer belongs to the mode and the server that it was asked in. */
  const startOver = (changes?: Changes) => {
    awaited.current = null
    edit({ ...NO_FEEDBACK, ...changes })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another server starts the form over
  useEffect(() => () => startOver(), [auth.serverUrl])

  const run = async (request: Request) => {
    if (awaited.current) return
    const answer = request(auth, form)
    awaited.current = answer
    edit({ ...NO_FEEDBACK, running: true })
    const changes = await answer
    if (awaited.current === answer) startOver(changes)
  }

  const complete = isComplete(form)
  return {
    form,
    complete,
    edit,
    switchTo: (mode: Mode) => startOver({ ...NO_SECRETS, mode }),
    submit: () => complete && void run(SUBMIT[form.mode]),
    resend: () => void run(resendVerification),
  }
}
