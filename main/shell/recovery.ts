import { type Clock, systemClock } from '../../shared/clock.ts'
import { errorText } from '../../shared/errors.ts'
import { log } from '../log.ts'

function createCrashLoopGuard({ max = 3, windowMs = 5 * 60_000, now = systemClock.monotonic } = {}) {
  let crashTimes: number[] = []
  return {
    allowReload(): boolean {
      crashTimes = [...crashTimes.filter((time) => now() - time < windowMs), now()]
      return crashTimes.length <= max
    },
    reset(): void {
      crashTimes = []
    },
  }
}

export const isRendererCrash = (reason: string): boolean => reason !== 'clean-exit'

interface RecoveryHost {
  clock: Clock
  /** The window is there, and the program is not quitting. */
  canReload(): boolean
  reload(): void
  askPerson(): Promise<'reload' | 'quit'>
  quit(): void
}

/** Returns the crash handler, which reloads the page, or asks the person once the page keeps crashing. */
export function createRecovery(host: RecoveryHost): (reason: string) => void {
  const crashGuard = createCrashLoopGuard({ now: host.clock.monotonic })
  let crashDialogOpen = false

  function reload() {
    if (!host.canReload()) return
    try {
      host.reload()
    } catch (error) {
      log('error', `renderer reload after a crash failed: ${errorText(error)}`)
    }
  }

  async function ask(reason: string) {
    crashDialogOpen = true
    log('error', `renderer crash loop (${reason}): stopped reloading, asking the user`)
    try {
      if ((await host.askPerson()) === 'quit') return host.quit()
      crashGuard.reset()
      reload()
    } catch (error) {
      log('error', `the crash dialog failed: ${errorText(error)}`)
    } finally {
      crashDialogOpen = false
    }
  }

  return function recoverRenderer(reason) {
    if (!host.canReload()) return
    if (crashGuard.allowReload()) {
      log('warn', `renderer gone (${reason}): reloading the window`)
      // The runtime must finish taking the dead page down first.
      host.clock.after(0, reload)
    } else if (!crashDialogOpen) {
      void ask(reason)
    }
  }
}
