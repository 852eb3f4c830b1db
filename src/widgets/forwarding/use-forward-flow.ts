import { useLayoutEffect, useRef, useState } from 'react'
import { errorText } from '../../../shared/errors.ts'
import type { SendExtra } from '../../../shared/frames/index.ts'
import { useLatest } from '../../ground/state/latest.ts'
import { type Carrier, carryAttachments } from './carry.ts'
import type { AttachmentMode, ForwardDestination, ForwardExtras, ForwardState, ForwardTarget } from './types.ts'

const FORWARD_UNEXPECTED_TEXT = "Couldn't forward just now."

const IDLE: ForwardState = { kind: 'idle' }

export interface ForwardPosting {
  /** Whether attachments may go along. */
  carries: boolean
  /** Returns whether the forward was posted. */
  post(dest: ForwardDestination, extras: ForwardExtras): boolean
  /** `dropped` attachments were left out. */
  onSent(dest: ForwardDestination, dropped: number): void
}

type ForwardFlowOptions = ForwardPosting & Carrier & { subject: ForwardTarget | null }

/** The run of one forward. A new attempt, another subject or unmounting abandons the one under way: it never posts. */
export function useForwardFlow(options: ForwardFlowOptions) {
  const { subject } = options
  const latest = useLatest(options)
  const [state, setState] = useState<ForwardState>(IDLE)
  const runs = useRef(0)

  useLayoutEffect(() => {
    if (!subject) return
    return () => {
      runs.current++
      setState(IDLE)
    }
  }, [subject])

  function post(dest: ForwardDestination, { ref, messageId, attachments }: ForwardTarget, carried: SendExtra) {
    setState(IDLE)
    const uploaded = carried.attachments ?? []
    const posted = latest.current.post(dest, { forwardOf: { ref, messageId }, ...carried })
    if (posted) latest.current.onSent(dest, attachments.length - uploaded.length)
    else if (uploaded.length > 0) options.discard(uploaded)
  }

  async function attempt(dest: ForwardDestination, mode: AttachmentMode) {
    if (!subject) return
    const run = ++runs.current
    const isStale = () => run !== runs.current
    try {
      if (mode === 'none' || !options.carries || subject.attachments.length === 0) return post(dest, subject, {})
      setState({ kind: 'busy', destRef: dest.ref })
      const carried = await carryAttachments(options, { subject, destRef: dest.ref, waiting: mode, isStale })
      if (carried.kind === 'stale' || isStale()) return
      if (carried.kind === 'ready') post(dest, subject, carried.extras)
      else setState({ kind: 'problem', dest, ...carried.problem })
    } catch (error) {
      console.warn('[forward] stopped unexpectedly:', errorText(error))
      if (!isStale()) setState({ kind: 'problem', dest, text: FORWARD_UNEXPECTED_TEXT, retryable: true })
    }
  }

  return {
    state,
    send: (dest: ForwardDestination) => void attempt(dest, 'wait'),
    retry() {
      if (state.kind === 'problem' && state.retryable) void attempt(state.dest, 'wait')
    },
    sendWithout() {
      if (state.kind === 'problem' && state.without) void attempt(state.dest, state.without.mode)
    },
  }
}
