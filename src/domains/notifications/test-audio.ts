// An audio output for tests, which keeps the notes that it is asked to play.
import { vi } from 'vitest'

export const audio = {
  state: 'running',
  /** Calling these ends the waits for a suspended output. */
  sleepers: [] as (() => void)[],
  /** The pitch of each note. */
  played: [] as number[],
  /** Each point of each note's envelope, as [gain, time]. */
  envelope: [] as number[][],
}

const connect = <Next>(next: Next) => next
const point = (gain: number, time: number) => audio.envelope.push([gain, time].map((value) => Number(value.toFixed(4))))

class TestAudioContext {
  currentTime = 0
  get state() {
    return audio.state
  }
  resume = () => new Promise<void>((wake) => audio.sleepers.push(wake))
  createGain = () => ({ connect, gain: { setValueAtTime: point, linearRampToValueAtTime: point } })
  createOscillator() {
    const frequency = { value: 0 }
    return { frequency, connect, start: () => audio.played.push(frequency.value), stop() {} }
  }
}

export function plugInAudio(): void {
  Object.assign(audio, { state: 'running', sleepers: [], played: [], envelope: [] })
  vi.stubGlobal('AudioContext', TestAudioContext)
}
