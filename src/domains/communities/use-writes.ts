// What a screen shows of a write that the server confirms, refuses or never answers.
import { useEffect, useRef, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../ground/state/load-timeout.ts'
import { useCommunitiesApi } from './context.ts'

export const NO_ANSWER = 'No answer from the server yet. It may still have saved — check before trying again.'

type FrameType = ClientFrame['type']
type Ref = string | null | undefined

interface Tracked {
  busy: boolean
  error: string | null
  clearError(): void
}

export interface NonceWriteOptions {
  /** When given, it alone says whether the write has landed. */
  confirmed?: boolean
  /** The nonces that the server has applied. */
  applied?: readonly string[]
  onApplied?(): void
  onTimeout?(): void
  /** The write was refused, or got no answer. */
  onFailed?(reason: string): void
}

export interface NonceWrite extends Tracked {
  /** How many writes have landed. */
  done: number
  start(frameType: FrameType, send: (nonce: string) => void): void
  /** Ends a write that was answered by a frame of its own, with that frame's refusal if it has one. */
  end(reason: string | null): void
}

export interface InFlight extends Tracked {
  /** Call it before sending the frame. */
  start(): void
  /** The write was seen to land. */
  settle(): void
}

/** What is under way, if anything. `onSilence` runs when it hasn't ended after ten seconds. */
export function useFlight<Sent>(onSilence: () => void) {
  const [flight, setFlight] = useState<Sent | null>(null)
  const giveUp = useStable(onSilence)
  useEffect(() => (flight ? systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, giveUp) : undefined), [flight, giveUp])
  return [flight, setFlight] as const
}

/** One write at a time. Its refusal is claimed for as long as the screen is open and the write under way. */
function useClaimedWrite(silence: string | null, options: NonceWriteOptions = {}) {
  const claimError = useCommunitiesApi((api) => api.claimCommunityError)
  const release = useRef(() => {})
  useEffect(() => () => release.current(), [])
  const [error, setError] = useState<string | null>(null)
  const [flight, setFlight] = useFlight<string>(() => {
    end(silence)
    options.onTimeout?.()
  })
  const end = useStable((reason: string | null) => {
    release.current()
    setFlight(null)
    if (reason === null) return
    setError(reason)
    options.onFailed?.(reason)
  })
  const begin = useStable((id: string, frameType: FrameType, ref: Ref) => {
    release.current()
    setError(null)
    setFlight(id)
    release.current = claimError(frameType, ref, end)
  })
  return { flight, begin, end, tracked: { busy: flight !== null, error, clearError: useStable(() => setError(null)) } }
}

/** Follows a write that carries a fresh nonce. Its refusal is shown by the screen instead of a toast. */
export function useNonceWrite(options: NonceWriteOptions = {}): NonceWrite {
  const { flight, begin, end, tracked } = useClaimedWrite(NO_ANSWER, options)
  const [done, setDone] = useState(0)
  const land = useStable(() => {
    end(null)
    setDone((count) => count + 1)
    options.onApplied?.()
  })
  const landed = flight !== null && (options.confirmed ?? options.applied?.includes(flight)) ? flight : null
  useEffect(() => void (landed && land()), [landed, land])

  const start = useStable((frameType: FrameType, send: (nonce: string) => void) => {
    const nonce = crypto.randomUUID()
    begin(nonce, frameType, nonce)
    send(nonce)
  })
  return { ...tracked, done, start, end }
}

/**
 * Follows a write whose refusal names `ref`. The caller says when it has landed. Without an answer it stops being busy,
 * and has no error.
 */
export function useInFlight(frameType: FrameType, ref?: Ref): InFlight {
  const { begin, end, tracked } = useClaimedWrite(null)
  return {
    ...tracked,
    start: useStable(() => begin(frameType, frameType, ref)),
    settle: useStable(() => end(null)),
  }
}
