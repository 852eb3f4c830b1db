// Follows a write that has no answer of its own: it has landed when the stored value comes back holding it.
import { useLayoutEffect, useState } from 'react'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useFlight } from '../../communities/index.ts'

/** The refusal of such a write comes as a toast, so the screen can't tell it from a lost answer. */
export const FAILED =
  'That wasn’t confirmed. If a notice gave a reason, fix that first; otherwise it may still have saved — check before trying again.'

export type WriteStatus = 'saved' | 'failed' | null

interface ConfirmedWriteOptions<Stored, Target> {
  /** Replaced by every frame that carries it. */
  current: Stored
  send(target: Target): void
  landed(current: Stored, target: Target): boolean
  /** Runs while the controls still show the write as under way. */
  onLanded?(target: Target): void
  onTimeout?(): void
}

export function useConfirmedWrite<Stored, Target>(options: ConfirmedWriteOptions<Stored, Target>) {
  const { current, send, landed, onLanded, onTimeout } = options
  const online = useConnectionApi((api) => api.authed)
  const [saving, setSaving] = useFlight<{ before: Stored; target: Target }>(() => end('failed'))
  const [status, setStatus] = useState<WriteStatus>(null)

  const end = useStable((outcome: WriteStatus) => {
    if (outcome === 'failed') onTimeout?.()
    else if (saving) onLanded?.(saving.target)
    setSaving(null)
    setStatus(outcome)
  })
  const arrived = saving !== null && current !== saving.before && landed(current, saving.target)
  useLayoutEffect(() => void (arrived && end('saved')), [arrived, end])

  // Company settings never wait for a connection: they would undo a colleague's newer ones.
  const locked = saving !== null || !online
  const start = useStable((target: Target) => {
    if (locked) return
    setStatus(null)
    setSaving({ before: current, target })
    send(target)
  })

  return {
    busy: saving !== null,
    /** Busy or offline: `start` does nothing. */
    locked,
    target: saving?.target,
    status,
    start,
    clear: () => setStatus(null),
    drop: () => setSaving(null),
  }
}

/** Calls `onChange` while drawing. It may only set the state of the same component. */
export function useWhenChanged<Value>(value: Value, onChange: () => void): void {
  const [seen, setSeen] = useState(value)
  if (seen === value) return
  setSeen(value)
  onChange()
}
