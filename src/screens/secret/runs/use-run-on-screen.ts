import { useEffect, useId } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { runLive, type SecretRun } from '../../../domains/secret/index.ts'
import { useLatest } from '../../../ground/state/latest.ts'

const EXPIRY_CHECK_MS = 1000

interface RunActions {
  expireRun(): void
  cancelRun(): void
}

export const NO_RUN_ACTIONS: RunActions = { expireRun() {}, cancelRun() {} }

/** The screen that started the run now showing. */
let runOwner: string | null = null

/** The page itself shows a code with which another device could take part. */
function secretRunShowsCapability(run: SecretRun | null): boolean {
  if (run?.role === 'newcomer') return run.phase === 'showing' && !run.mainDrawn
  return Boolean(run?.pair && run.pairQr && run.phase === 'waiting')
}

/**
 * Checks a live run's deadline, and cancels a run whose code this screen shows once the screen is hidden or gone.
 * Call the returned function just before starting such a run.
 */
export function useSecretRunOnScreen(run: SecretRun | null, actions: RunActions, suspended = false): () => void {
  const screen = useId()
  const live = runLive(run)
  const shows = secretRunShowsCapability(run)
  const showsNow = useLatest(shows)

  useEffect(() => (live ? systemClock.every(EXPIRY_CHECK_MS, () => actions.expireRun()) : undefined), [live, actions])

  useEffect(() => {
    if (suspended && shows && runOwner === screen) actions.cancelRun()
  }, [suspended, shows, screen, actions])

  useEffect(
    () => () => {
      if (runOwner !== screen) return
      runOwner = null
      if (showsNow.current) actions.cancelRun()
    },
    [screen, actions, showsNow],
  )

  return () => {
    runOwner = screen
  }
}
