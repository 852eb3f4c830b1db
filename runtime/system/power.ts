import { serveEmitter } from '../events.ts'
import { serve } from '../serve.ts'

export const person = { idleSeconds: 0, screenLocked: false }
/** The kind of each wake lock that is held, by its id. */
export const wakeLocks = new Map<number, string>()

export const powerMonitor = serveEmitter<Electron.PowerMonitor>('powerMonitor', {
  getSystemIdleTime: () => person.idleSeconds,
  getSystemIdleState(thresholdSeconds) {
    if (person.screenLocked) return 'locked'
    return person.idleSeconds >= thresholdSeconds ? 'idle' : 'active'
  },
})

let nextId = 0

export const powerSaveBlocker = serve<Electron.PowerSaveBlocker>('powerSaveBlocker', {
  start(kind) {
    wakeLocks.set(nextId, kind)
    return nextId++
  },
  stop: (id) => wakeLocks.delete(id),
  isStarted: (id) => wakeLocks.has(id),
})
