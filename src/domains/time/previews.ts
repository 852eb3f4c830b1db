// Previews go straight to whoever asked. Held as state, the second of two would hide the first before it was drawn.
import type { TimeFrame } from './state.ts'

export type PreviewType = 'member-schedule-impact' | 'holiday-template-preview' | 'holiday-impact'

type Preview = TimeFrame<PreviewType>

const isOfType = <Type extends PreviewType>(frame: Preview, type: Type): frame is Preview & TimeFrame<Type> =>
  frame.type === type

export function createPreviews() {
  const waiters = new Map<string, (frame: Preview) => void>()
  return {
    hand: (frame: Preview) => waiters.get(frame.nonce)?.(frame),
    /** `onAnswer` is called once at most. Returns the function that stops the waiting. */
    claim<Type extends PreviewType>(type: Type, nonce: string, onAnswer: (frame: TimeFrame<Type>) => void): () => void {
      const release = () => void waiters.delete(nonce)
      waiters.set(nonce, (frame) => {
        if (!isOfType(frame, type)) return
        release()
        onAnswer(frame)
      })
      return release
    },
  }
}
