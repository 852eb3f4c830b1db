import type { Clock } from '../../shared/clock.ts'
import { errorText } from '../../shared/errors.ts'
import { log } from '../log.ts'

export type Step = readonly [name: string, run: () => unknown]

/** Starts every step now, in order, whatever the ones before it did. Settles when all have ended; never fails. */
export async function runSteps(occasion: string, steps: readonly Step[]): Promise<void> {
  const attempt = async ([name, run]: Step) => {
    try {
      await run()
    } catch (error) {
      log('warn', `${occasion}: ${name} threw: ${errorText(error)}`)
    }
  }
  await Promise.all(steps.map(attempt))
}

/** False when the time ran out first. */
export function endsWithin(ms: number, work: Promise<void>, clock: Clock): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const cancel = clock.after(ms, () => resolve(false))
    work.then(() => resolve(true), reject).finally(cancel)
  })
}
