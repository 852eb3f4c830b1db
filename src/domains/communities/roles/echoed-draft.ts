// A draft over a value that the server holds and that others can change while it is being edited.
import { useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { changedFields } from '../requests.ts'
import { useEchoWait } from './echo-wait.ts'

interface Subject<Value> {
  /** What is being edited. Another key opens a fresh draft. */
  key: string
  live: Value
  /** What the server will hold once the changes that were saved before have arrived. */
  expected(): Value
  /** The server holds nothing yet: `live` is only the value to start from. */
  isNew?: boolean
  editable: boolean
  /** Lays what `draft` changed against `from` over `live`. */
  rebase(draft: Value, from: Value, live: Value): Value
}

interface Drafting<Value> {
  key: string
  draft: Value
  /** The live value that the draft was last based on. */
  base: Value
  /** The saves that wait for their echo, oldest first. */
  inFlight: readonly { sent: Partial<Value>; at: number }[]
  /** Someone else's change was merged into unsaved edits. */
  merged: boolean
  saved: boolean
}

const holds = <Value extends object>(value: Value, fields: Partial<Value>) =>
  Object.keys(changedFields(value, { ...value, ...fields })).length === 0

/** A change that was saved earlier and hasn't arrived is still in flight. */
function opened<Value extends object>({ key, live, expected }: Subject<Value>): Drafting<Value> {
  const draft = expected()
  const sent = changedFields(live, draft)
  const inFlight = Object.keys(sent).length > 0 ? [{ sent, at: systemClock.monotonic() }] : []
  return { key, draft, base: live, inFlight, merged: false, saved: false }
}

const serverWillHave = <Value>({ base, inFlight }: Drafting<Value>): Value =>
  Object.assign({}, base, ...inFlight.map(({ sent }) => sent))

const isEdited = <Value extends object>(state: Drafting<Value>) => !holds(serverWillHave(state), state.draft)

/**
 * A change is the echo of the save that it equals. Else it answers the oldest save, which the server applied
 * differently. A change of fields that no save sent is someone else's.
 * For example, the name "Crew" was saved, and then the colour red. When the name arrives, the first save is done and the
 * second still waits. When the colour arrives as green, that is the server's answer to red, and the draft takes it over.
 */
function withLiveChange<Value extends object>(state: Drafting<Value>, { live, rebase }: Subject<Value>) {
  const { draft, base, inFlight } = state
  const moved = Object.keys(changedFields(base, live))
  const answerable = inFlight.filter(({ sent }) => moved.some((field) => field in sent))
  const echoed = answerable.find(({ sent }) => holds(live, sent))
  const answered = echoed ?? answerable[0]
  if (!answered) return { ...state, base: live, draft: rebase(draft, base, live), merged: isEdited(state) }

  // Echoes that arrive together show as one change, as do those of saves that waited for a connection.
  const first = inFlight.indexOf(answered)
  const next = inFlight.findIndex(({ sent }, at) => at > first && !holds(live, sent))
  const end = next < 0 ? inFlight.length : next
  const from = serverWillHave({ ...state, inFlight: inFlight.slice(first, end) })
  const saved = echoed !== undefined && next < 0
  return { ...state, base: live, draft: rebase(draft, from, live), inFlight: inFlight.slice(end), saved }
}

function followed<Value extends object>(state: Drafting<Value>, subject: Subject<Value>): Drafting<Value> {
  const { key, live, isNew, editable } = subject
  if (state.key !== key) return opened(subject)
  if (isNew) return state
  const hasMoved = !holds(state.base, live)
  if (!editable) return hasMoved || state.inFlight.length > 0 || isEdited(state) ? opened(subject) : state
  if (hasMoved) return withLiveChange(state, subject)
  return state.merged && !isEdited(state) ? { ...state, merged: false } : state
}

export function useEchoedDraft<Value extends object>(subject: Subject<Value>) {
  const [held, setState] = useState(() => opened(subject))
  const state = followed(held, subject)
  if (state !== held) setState(state)

  // The changes of a lost save are listed as unsaved again.
  useEchoWait(state.inFlight[0], () => setState((now) => ({ ...now, inFlight: now.inFlight.slice(1) })))

  return {
    draft: state.draft,
    serverWillHave: serverWillHave(state),
    merged: state.merged,
    saving: state.inFlight.length > 0,
    saved: state.saved,
    edit: (change: (draft: Value) => Value) => setState((now) => ({ ...now, draft: change(now.draft), saved: false })),
    discard: () => setState((now) => ({ ...now, draft: serverWillHave(now), merged: false })),
    /** Call with the fields that were just sent. */
    awaitEcho(sent: Partial<Value>) {
      const save = { sent, at: systemClock.monotonic() }
      setState((now) => ({
        ...now,
        draft: { ...now.draft, ...sent },
        inFlight: [...now.inFlight, save],
        merged: false,
        saved: false,
      }))
    },
  }
}
