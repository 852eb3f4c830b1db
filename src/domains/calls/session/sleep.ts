// Hours after closing the lid nobody expects to be heard or watched, and yet the call is there again.
import type { CallContext } from './context.ts'

const LONG_SLEEP_MS = 5 * 60_000
const CHECK_MS = 1000

export function createSleepWatch({ clock, line, get, toast }: CallContext) {
  let stop: (() => void) | null = null

  /** By the time of day, which goes on while the machine sleeps. */
  function start() {
    let awakeAt = clock.now()
    return clock.every(CHECK_MS, () => {
      const slept = clock.now() - awakeAt >= LONG_SLEEP_MS
      awakeAt = clock.now()
      if (!slept) return
      line.switchOff()
      toast('Your computer was asleep — your microphone, camera and screen share are off.', 'warn')
    })
  }

  return function follow() {
    if (get().view === 'call') {
      stop ??= start()
      return
    }
    stop?.()
    stop = null
  }
}
