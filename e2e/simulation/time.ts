import { setImmediate as nextTurn } from 'node:timers/promises'

const STEP_MS = 20
const MAX_STEPS = 12

/** In steps, since a hello is written only after the host's promises have settled. */
export async function passTime(clock: { advance(ms: number): void }, ms: number): Promise<void> {
  const steps = Math.min(MAX_STEPS, Math.ceil(ms / STEP_MS))
  await nextTurn()
  for (let step = 0; step < steps; step++) {
    clock.advance(Math.ceil(ms / steps))
    await nextTurn()
  }
}
