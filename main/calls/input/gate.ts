// The one place that decides whether a call partner's input reaches this machine.
import { createInjector, type InjectorDependencies, type Pass } from './injector.ts'
import { resolveSurface, type Surface } from './surface.ts'
import { startTakeoverWatch, type TakeoverWatch } from './takeover.ts'
import { createTokenBucket } from './token-bucket.ts'

interface GateDependencies extends InjectorDependencies {
  /** A code window or a question of the vault waits for the person. */
  held(): boolean
  onPaused(paused: boolean): void
}

export function createInputGate(dependencies: GateDependencies) {
  const { loadInputCap, screen, held, clock, onPaused } = dependencies
  const inputAllowed = createTokenBucket(clock)
  const { input, releaseHeldInput } = createInjector(dependencies, admit)

  let surface: Surface | null = null
  let shareSourceId: unknown = null
  let registerGen = 0
  /** Runs for as long as control is granted. */
  let grant: TakeoverWatch | null = null

  function admit(): Pass | null {
    if (!grant || grant.isPaused() || !surface || held()) return null
    const cap = loadInputCap()
    return cap && inputAllowed() ? { cap, surface, injectedAt: grant.injectedAt } : null
  }

  function closeGate(): void {
    if (!grant) return
    grant.stop()
    grant = null
    releaseHeldInput()
  }

  function onTakeover(paused: boolean) {
    if (paused) releaseHeldInput()
    onPaused(paused)
  }

  return {
    ...input,
    closeGate,
    available: () => loadInputCap() !== null,

    /** Given the source of the share that starts or changes, or null. Settles with whether it can be controlled. */
    async registerShare(sourceId: unknown): Promise<boolean> {
      const registration = ++registerGen
      // Another surface needs another consent.
      if (sourceId !== shareSourceId) closeGate()
      surface = null
      shareSourceId = sourceId

      const cap = typeof sourceId === 'string' && loadInputCap()
      const resolved = cap ? await resolveSurface(dependencies, cap, sourceId) : null
      if (registration !== registerGen) return false
      surface = resolved
      if (!surface) closeGate()
      return surface !== null
    },

    /** Returns whether control is granted now. */
    setControl(enabled: boolean): boolean {
      if (!enabled || !surface) {
        closeGate()
        return false
      }
      grant?.stop()
      grant = startTakeoverWatch(clock, () => screen().getCursorScreenPoint(), onTakeover)
      return true
    },
  }
}
