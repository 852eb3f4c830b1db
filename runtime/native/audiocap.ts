// Plays the audio module for tests: a capture delivers the tones of the programs that it covers.
import type { AudioCap, BlockListener } from '../../native/contract.ts'
import { PROGRAMS } from './programs.ts'

const SAMPLE_RATE = 48_000
const CHANNELS = 2
const BLOCK_MS = 10
const LEVEL = 0.25

/**
 * An entry lives from start until stop, so the map holds just the captures that are running.
 */
export const audioCaptures = new Map<number, { programs: string[]; timer: NodeJS.Timeout }>()
let lastHandle = 0

/** Goes by the time that has passed, since timers run late. */
function play(tonesHz: number[], listener: BlockListener) {
  const startedAt = performance.now()
  const sampleAt = (frame: number) =>
    tonesHz.reduce((sum, hz) => sum + LEVEL * Math.sin((2 * Math.PI * hz * frame) / SAMPLE_RATE), 0)
  let sent = 0
  return setInterval(() => {
    // The number of frames owed since the start, not since the last tick. If 480 were sent and 25
    // ms have passed, 1200 are due and this block carries 720 frames.
    const due = Math.floor(((performance.now() - startedAt) * SAMPLE_RATE) / 1000)
    // Both samples of a frame share one value, so left and right are equal. Counting on from the
    // last sent frame keeps the sine waves unbroken between blocks.
    const pcm = new Float32Array((due - sent) * CHANNELS).map((_, at) => sampleAt(sent + Math.floor(at / CHANNELS)))
    sent = due
    listener(pcm, SAMPLE_RATE, CHANNELS)
  }, BLOCK_MS)
}

function stop(handle: number) {
  // An unknown handle clears undefined, which does nothing, so a second stop is harmless.
  clearInterval(audioCaptures.get(handle)?.timer)
  audioCaptures.delete(handle)
}

export const audiocap: AudioCap = {
  available: async () => true,
  listApps: async () => Object.values(PROGRAMS).map(({ pid, name }) => ({ pid, name })),
  listProcesses: () => Object.values(PROGRAMS).map(({ pid, name }) => ({ pid, name, parentPid: 0 })),
  async start(pid, mode, listener) {
    // Mode 0 keeps the program with this pid, any other mode keeps all but that one. For pid
    // 5001001, mode 0 gives 440 Hz and mode 1 gives 1320 Hz.
    const covered = Object.values(PROGRAMS).filter((program) => (program.pid === pid) === (mode === 0))
    const tonesHz = covered.map(({ toneHz }) => toneHz)
    audioCaptures.set(++lastHandle, { programs: covered.map(({ name }) => name), timer: play(tonesHz, listener) })
    return lastHandle
  },
  stop,
  stopAll: () => [...audioCaptures.keys()].forEach(stop),
}
