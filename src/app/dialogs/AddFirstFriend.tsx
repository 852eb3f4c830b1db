import UserPlus from 'lucide-react/icons/user-plus'
import { type FormEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import { handleKey } from '../../../shared/handles.ts'
import { unreachable } from '../../../shared/unreachable.ts'
import { friendErrorText, HANDLE_SHAPE_PROBLEM, useFriendsApi } from '../../domains/friends/index.ts'
import { pick } from '../../ground/state/source.ts'
import { Button, StatusLine } from '../../ground/ui/controls/index.ts'
import { ADD_ANSWER_MS, type AddStep, answered, IDLE, isRefused, maySubmit, submitted } from './add-friend-step.ts'
import styles from './FirstRunModal.module.css'

export function AddFirstFriend({ ownHandle }: { ownHandle: string }) {
  const id = useId()
  const { typed, step, edit, submitAdd } = useAddFriend(ownHandle)
  const landed = step.phase === 'sent' || step.phase === 'accepted'

  return (
    <form className={styles.section} onSubmit={submitAdd}>
      <label className={styles.label} htmlFor={id}>
        Add your first friend
      </label>
      <div className={styles.line}>
        <input
          id={id}
          className="input"
          placeholder="Their handle — Name#1234"
          autoCapitalize="none"
          autoComplete="off"
          spellCheck={false}
          aria-invalid={step.phase === 'shape' || step.phase === 'self' || undefined}
          aria-describedby={`${id}-note ${id}-hint`}
          value={typed}
          onChange={(event) => edit(event.target.value)}
        />
        <Button type="submit" variant="ghost" unavailable={!maySubmit(step, typed)}>
          <UserPlus className="icon s" aria-hidden />
          Add
        </Button>
      </div>
      <StatusLine
        id={`${id}-note`}
        className={styles.note}
        tone={isRefused(step) ? 'error' : landed ? 'ok' : undefined}
      >
        {addNote(step)}
      </StatusLine>
      <p id={`${id}-hint`} className="field-note">
        Don’t know their handle? Ask them — it’s under their name in Palvorin and looks like Name#1234.
      </p>
    </form>
  )
}

function useAddFriend(ownHandle: string) {
  const friends = useFriendsApi(pick('friends', 'outgoing', 'friendError', 'addFriend', 'clearFriendError'))
  const [typed, setTyped] = useState('')
  const [step, setStep] = useState(IDLE)

  const next = answered(step, friends)
  if (next !== step) {
    setStep(next)
    // What the person has typed since then stays.
    if ('handle' in next && handleKey(typed) === handleKey(next.handle)) setTyped('')
  }

  useEffect(() => {
    if (step.phase !== 'sending') return
    const timer = setTimeout(() => setStep({ ...step, phase: 'slow' }), ADD_ANSWER_MS)
    return () => clearTimeout(timer)
  }, [step])

  // The error is shown here; clear it so that the friends page doesn't repeat it.
  const { clearFriendError } = friends
  useEffect(() => {
    if (step.phase === 'failed') clearFriendError()
  }, [step, clearFriendError])

  return {
    typed,
    step,
    edit(text: string) {
      setTyped(text)
      if (isRefused(step)) setStep(IDLE)
    },
    submitAdd(event: FormEvent) {
      event.preventDefault()
      if (!maySubmit(step, typed)) return
      const started = submitted(typed, ownHandle, friends)
      if (started.phase === 'sending') friends.addFriend(started.handle)
      setStep(started)
    },
  }
}

function addNote(step: AddStep): ReactNode {
  switch (step.phase) {
    case 'idle':
      return null
    case 'shape':
      return HANDLE_SHAPE_PROBLEM
    case 'self':
      return 'That’s your own handle — ask your friend for theirs.'
    case 'sending':
      return `Sending a request to ${isolate(step.handle)}…`
    case 'slow':
      return `Couldn’t confirm the request to ${isolate(step.handle)}. Try again in a minute.`
    case 'sent':
      return (
        <>
          Request sent to <b dir="auto">{step.handle}</b> — it’s under Pending until they accept.
        </>
      )
    case 'accepted':
      return (
        <>
          You and <b dir="auto">{step.handle}</b> are now friends.
        </>
      )
    case 'failed':
      return friendErrorText(step.error)
    default:
      return unreachable(step)
  }
}
