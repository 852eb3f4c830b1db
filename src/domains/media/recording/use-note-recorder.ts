import { useEffect, useRef } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { startNoteRecording } from './devices.ts'
import { useInCall } from './in-call.ts'
import { type NoteCallbacks, NoteRecorder } from './recorder.ts'

/** A recording is kept, not lost, when a call begins or rings and when the view goes away. */
export function useNoteRecorder(callbacks: NoteCallbacks | undefined): NoteRecorder {
  // A host that withdraws its offer during a recording still gets that note.
  const latest = useRef(callbacks)
  latest.current = callbacks ?? latest.current
  const recorder = useOnce(() => new NoteRecorder(() => latest.current, startNoteRecording, systemClock))
  const isRecording = useSelected(recorder.state, ({ phase }) => phase === 'recording')
  const inCall = useInCall()
  useEffect(() => {
    if (inCall && isRecording) recorder.keep()
  }, [inCall, isRecording, recorder])
  useEffect(() => recorder.keep, [recorder])
  return recorder
}
