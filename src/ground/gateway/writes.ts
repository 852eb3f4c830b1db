// What a screen shows of a write that the server confirms, refuses or never answers.
import { useEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import { useStable } from '../state/latest.ts'
import { useOnce } from '../state/store.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from './load-timeout.ts'

export const NO_ANSWER = 'No answer from the server yet. It may still have saved — check before trying again.'

type FrameType = ClientFrame['type']
type Ref = string | null | undefined

/** Routes the refusal of that frame to `onError`. Returns the function that gives the claim up. */
type ClaimError = (frameType: FrameType, ref: Ref, onError: (error: string) => void) => () => void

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

/** Holds one claim at most, and none after the screen has closed. */
function useOneClaim() {
  const claim = useOnce(() => {
    let release = () => {}
    return {
      release: () => release(),
      replaceBy(next: () => void) {
        release()
        release = next
      },
    }
  })
  useEffect(() => claim.release, [claim])
  return claim
}

export function useNonceWriteOn(claimError: ClaimError, options: NonceWriteOptions): NonceWrite {
  const claim = useOneClaim()
  const [flight, setFlight] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [done, setDone] = useState(0)

  const end = useStable((reason: string | null) => {
    claim.release()
    setFlight(null)
    if (reason === null) return
    setError(reason)
    options.onFailed?.(reason)
  })
  const land = useStable(() => {
    end(null)
    setDone((count) => count + 1)
    options.onApplied?.()
  })
  const giveUp = useStable(() => {
    end(NO_ANSWER)
    options.onTimeout?.()
  })

  const landed = flight !== null && (options.confirmed ?? options.applied?.includes(flight)) ? flight : null
  useEffect(() => void (landed && land()), [landed, land])
  useEffect(() => (flight ? systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, giveUp) : undefined), [flight, giveUp])

  const start = useStable((frameType: FrameType, send: (nonce: string) => void) => {
    const nonce = crypto.randomUUID()
    setError(null)
    setFlight(nonce)
    claim.replaceBy(claimError(frameType, nonce, end))
    send(nonce)
  })
  return { busy: flight !== null, error, done, start, end, clearError: useStable(() => setError(null)) }
}

/** For a write without a nonce. Without an answer it stops being busy, and has no error. */
export function useInFlightOn(claimError: ClaimError, frameType: FrameType, ref?: Ref): InFlight {
  const claim = useOneClaim()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const settle = useStable(() => {
    claim.release()
    setBusy(false)
  })
  useEffect(() => (busy ? systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, settle) : undefined), [busy, settle])

  const start = useStable(() => {
    setError(null)
    setBusy(true)
    claim.replaceBy(
      claimError(frameType, ref, (refusal) => {
        setBusy(false)
        setError(refusal)
      }),
    )
  })
  return { busy, error, start, settle, clearError: useStable(() => setError(null)) }
}
