// Hours after closing the lid nobody expects to be heard or watched, and yet the call is there again.
import { sleeps } from '../../../ground/state/sleep.ts'
import type { CallContext } from './context.ts'

const LONG_SLEEP_MS = 5 * 60_000

/** Listens until the returned function is called. */
export const watchSleep = ({ line, get, toast }: CallContext) =>
  sleeps.subscribe(() => {
    const { from = 0, to = from } = sleeps.get().at(-1) ?? {}
    if (to - from < LONG_SLEEP_MS || get().view !== 'call') return
    line.switchOff()
    toast('Your computer was asleep — your microphone, camera and screen share are off.', 'warn')
  })
