// The engine's code loads on first use. Until it is there, this remembers the room that is to be entered.
import { createStore } from '../../../ground/state/store.ts'
import type { CallLine, Switches } from './context.ts'
import type { CallEngine } from './engine.ts'
import { UNSCOPED } from './policy.ts'

export function createLazyLine(make: () => Promise<CallEngine>, onFail: () => void) {
  const engine = createStore<CallEngine | null>(null)
  const loaded = () => engine.get()?.line
  let loading: Promise<void> | null = null
  let waiting: Switches | null = null
  let policy = UNSCOPED

  function arrive(made: CallEngine) {
    engine.set(made)
    made.line.setControlPolicy(policy)
    if (waiting) made.line.enter(waiting)
    waiting = null
  }

  function fail(error: unknown) {
    console.error('[call] the engine could not be loaded', error)
    loading = null
    if (waiting) onFail()
  }

  /** Never rejects. After a failure the next call tries again. */
  function preload(): Promise<void> {
    loading ??= make().then(arrive, fail)
    return loading
  }

  const line: CallLine = {
    enter(switches) {
      if (loaded()) return loaded()?.enter(switches)
      waiting = switches
      void preload()
    },
    hangUp() {
      waiting = null
      loaded()?.hangUp()
    },
    release: () => loaded()?.release(),
    switches: () => waiting ?? loaded()?.switches() ?? { micOn: true, camOn: false },
    disableCamera: () => loaded()?.disableCamera(),
    switchOff: () => loaded()?.switchOff(),
    setControlPolicy(next) {
      policy = next
      loaded()?.setControlPolicy(next)
    },
    announceRestart: async () => loaded()?.announceRestart(),
  }

  return { line, engine, preload }
}
