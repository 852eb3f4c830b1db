import type { RestartResult, UpdateCheckResult, UpdateStatus } from '../../bridge/records.ts'
import { log } from '../log.ts'
import { createChecker } from './checker.ts'
import { updateFeedFor } from './feed.ts'
import type { UpdateHost } from './host.ts'
import { createIdleRetry, IDLE_RETRY_POLL_MS } from './idle-retry.ts'
import { createInstaller } from './installer.ts'
import { createLaunchInstall } from './launch-install.ts'
import { createStaging } from './staging.ts'

const UPDATE_POLL_MS = 15 * 60_000
/** Shared by the checks that the page asks for and those after a change of feed. */
const MANUAL_CHECK_COOLDOWN_MS = 60_000

export type Updater = ReturnType<typeof createUpdater>

/** Keeps an installed copy up to date: when to check, and the moments at which an update is installed. */
export function createUpdater(system: UpdateHost) {
  const { clock } = system
  let lastStatus: UpdateStatus | null = null
  let currentFeed = updateFeedFor()
  let lastManualCheck = Number.NEGATIVE_INFINITY
  let timers: (() => void)[] = []

  const host: UpdateHost = {
    ...system,
    push(status) {
      lastStatus = status
      system.push(status)
    },
  }
  const staging = createStaging(host.userDataDir)
  const installer = createInstaller(host)
  const checker = createChecker(host, installer, staging)
  const idleRetry = createIdleRetry(host, installer)

  async function runCheck() {
    const failure = await checker.check(currentFeed)
    if (failure !== null) console.warn(`[updater] check failed: ${failure}`)
  }

  async function runRequestedCheck() {
    log('info', 'update check requested')
    const failure = await checker.check(currentFeed)
    if (failure !== null) log('warn', `update check failed: ${failure}`)
  }

  function claimManualCheck(): boolean {
    if (clock.monotonic() - lastManualCheck < MANUAL_CHECK_COOLDOWN_MS) return false
    lastManualCheck = clock.monotonic()
    return true
  }

  return {
    ...createLaunchInstall(host, installer, staging),
    /** Never throttled; settles when the check has ended. */
    runCheck,
    takeFailedInstall: installer.takeFailedInstall,
    setCallActive: idleRetry.setCallActive,
    noteWake: idleRetry.noteWake,

    setup() {
      const kind = host.copyKind()
      if (kind === 'stray') log('warn', `auto-update disabled: ${host.exe} is not an installed copy`)
      if (kind !== 'installed') return
      installer.resolveInstallMarker()
      staging.wipe()
      timers = [clock.every(UPDATE_POLL_MS, runCheck), clock.every(IDLE_RETRY_POLL_MS, idleRetry.retryInstallWhenIdle)]
      void runCheck()
    },

    teardown() {
      for (const stop of timers) stop()
      checker.cancel()
    },

    /** Returns at once; what the check finds is pushed. */
    requestCheck(): UpdateCheckResult {
      const kind = host.copyKind()
      if (kind !== 'installed') return { checked: false, reason: kind === 'stray' ? 'not-installed' : 'not-packaged' }
      if (!claimManualCheck()) {
        log('info', 'update check requested but throttled (within the 60s cooldown)')
        return { checked: false, reason: 'throttled' }
      }
      void runRequestedCheck()
      return { checked: true }
    },

    setServer(serverUrl: unknown) {
      const feed = updateFeedFor(serverUrl)
      if (feed === currentFeed) return
      currentFeed = feed
      if (host.copyKind() === 'development') return
      log('info', `update feed now ${feed}`)
      if (!claimManualCheck()) log('info', 'update check after a feed change skipped (within the 60s cooldown)')
      else if (host.copyKind() === 'installed') void runCheck()
    },

    async restart(): Promise<RestartResult> {
      if (!installer.hasStaged()) return { ok: false, code: 'not-ready' }
      const result = await installer.installNow({ relaunch: true })
      // After the answer has gone out.
      if (result.ok) clock.after(0, host.quit)
      return result
    },

    installOnQuit: () => installer.installNow({ relaunch: false }),

    /** For a page that wasn't there yet: the first check is often quicker than its loading. */
    repeatStatus() {
      if (lastStatus) system.push(lastStatus)
    },
  }
}
