/*
 * Turns the chosen speaker and the list of present ones into the sink id to play on, and warns
 * when the choice can't be followed. Rendering derives the output, an effect passes its changes to
 * `follow`, and refusals come in through `onSinkError`. Both share one closure, whose `output` and
 * `refusal` keep warnings from repeating.
 */
import { useEffect } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
import { useOnce } from '../../../ground/state/store.ts'

const MISSING = "Your speaker isn't connected — playing on the system default until it's back. It stays your pick."
const REFUSED = "That speaker didn't accept audio — playing on the previous device."

interface Output {
  /** Until the platform has revealed its devices, nothing counts as missing. */
  known: boolean
  missingId: string | null
  sinkId: string
}

function createSpeakerWarnings(warn: (text: string) => void) {
  let output: Output = { known: false, missingId: null, sinkId: '' }
  let refusal: 'held' | 'told' | null = null

  function tellRefusal() {
    if (refusal !== 'held' || !output.known) return
    refusal = 'told'
    warn(REFUSED)
  }

  return {
    follow(next: Output) {
      // A refusal belongs to one sink id. It is dropped before `tellRefusal` runs, so one held for
      // 'usb' isn't told once the output has moved to the default.
      if (next.sinkId !== output.sinkId) refusal = null
      if (next.missingId !== null && next.missingId !== output.missingId) warn(MISSING)
      output = next
      tellRefusal()
    },
    onSinkError(_error: unknown, sinkId: string) {
      if (sinkId === '' || sinkId !== output.sinkId) return
      // A refusal already told stays told, so repeated errors for the same sink id warn once.
      refusal ??= 'held'
      tellRefusal()
    },
  }
}

/** Where the call plays: on the chosen speaker, or on the default one while that is unplugged. */
export function useCallSpeaker(
  speakerId: string,
  speakers: readonly { deviceId: string }[],
  toast: (text: string, kind: 'warn') => void,
) {
  const warn = useStable((text: string) => toast(text, 'warn'))
  const { follow, onSinkError } = useOnce(() => createSpeakerWarnings(warn))
  const known = speakers.some(({ deviceId }) => deviceId !== '')
  const missing = known && speakerId !== '' && !speakers.some(({ deviceId }) => deviceId === speakerId)
  const missingId = missing ? speakerId : null
  const sinkId = missing ? '' : speakerId
  useEffect(() => follow({ known, missingId, sinkId }), [follow, known, missingId, sinkId])
  return { sinkId, onSinkError }
}
