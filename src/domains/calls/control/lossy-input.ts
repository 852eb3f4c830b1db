// The control channel loses and reorders frames. These two ends keep that from leaving a key or button held.
import type { Clock } from '../../../../shared/clock.ts'
import type { ControlInputFrame } from '../../../../shared/frames/control.ts'

const RELEASE_REPEATS_MS = [40, 120, 300]

/** What a frame sets the state of. Wheel turns and text have no state, so their order doesn't matter here. */
function subjectOf(frame: ControlInputFrame): string | undefined {
  if (frame.t === 'key') return `key ${frame.vk}`
  if (frame.t === 'btn') return `button ${frame.b}`
  return frame.t === 'move' ? 'pointer' : undefined
}

/** Numbers the frames, and repeats each release until the same key or button is pressed again. */
export function createInputSender(clock: Clock, send: (frame: ControlInputFrame) => boolean) {
  const latest = new Map<string | undefined, number>()
  let count = 0

  return (unnumbered: ControlInputFrame): boolean => {
    const frame = { ...unnumbered, n: ++count }
    const subject = subjectOf(frame)
    latest.set(subject, frame.n)
    if ('down' in frame && !frame.down) {
      for (const ms of RELEASE_REPEATS_MS) clock.after(ms, () => latest.get(subject) === frame.n && send(frame))
    }
    return send(frame)
  }
}

/** A peer can name any key, and must not fill the memory with them. */
const MAX_SUBJECTS = 512

/** Returns the test that fails a frame which a newer one about the same key, button or pointer has overtaken. */
export function createInputOrder() {
  const latest = new Map<string, number>()

  return (frame: ControlInputFrame): boolean => {
    const subject = subjectOf(frame)
    if (subject === undefined || frame.n === undefined) return true
    if (frame.n <= (latest.get(subject) ?? -Infinity)) return false
    if (latest.size >= MAX_SUBJECTS) latest.clear()
    latest.set(subject, frame.n)
    return true
  }
}
