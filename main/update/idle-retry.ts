// An installer that the system refused (a scanner held it, say) is tried again while nobody would notice.
import { errorText } from '../../shared/errors.ts'
import { log } from '../log.ts'
import type { UpdateHost } from './host.ts'
import type { Installer } from './installer.ts'

export const IDLE_RETRY_POLL_MS = 60_000
/**
 * Fifteen minutes, asked both of the time without input and of the time since the last wake.
 */
const IDLE_INSTALL_SECONDS = 900
const MAX_IDLE_RETRIES = 6
/**
 * Waits after the first three failures; later ones wait an hour. Six failures give 1, 5, 15, 60,
 * 60 and 60 minutes, and the sixth ends the tries for that version.
 */
const FIRST_WAITS_MINUTES = [1, 5, 15]
const LATER_WAIT_MINUTES = 60

export function createIdleRetry(host: UpdateHost, installer: Installer) {
  const { clock } = host
  // Creation counts as a wake, so nothing is retried in the first fifteen minutes.
  let lastWakeAt = clock.monotonic()
  // Listening touches no key, so idle time can't tell a call from an empty desk. Only a page can.
  let callActive = true
  // Counts for one version only: another version starts again with no failures and no wait.
  let retries = { version: '', attempts: 0, nextAt: 0 }

  const isUnattended = () =>
    !callActive &&
    !host.hasFocus() &&
    host.idleSeconds() >= IDLE_INSTALL_SECONDS &&
    clock.monotonic() - lastWakeAt >= IDLE_INSTALL_SECONDS * 1000

  function scheduleNextRetry() {
    // Indexed by the failures before this one, so the first failure reads entry 0 and waits one
    // minute.
    const minutes = FIRST_WAITS_MINUTES[retries.attempts] ?? LATER_WAIT_MINUTES
    retries = { ...retries, attempts: retries.attempts + 1, nextAt: clock.monotonic() + minutes * 60_000 }
    log('info', `idle install retry ${retries.attempts}/${MAX_IDLE_RETRIES} failed — next in ${minutes}m`)
  }

  async function retry() {
    const version = installer.awaitingRetry()
    if (!version) return
    if (version !== retries.version) retries = { version, attempts: 0, nextAt: 0 }
    if (retries.attempts >= MAX_IDLE_RETRIES || clock.monotonic() < retries.nextAt || !isUnattended()) return
    log('info', `retrying the refused ${version} install — machine idle`)
    const { ok } = await installer.installNow({ relaunch: true, silent: true })
    if (ok) host.quit()
    else scheduleNextRetry()
  }

  return {
    // A throw is logged but doesn't count as an attempt or set a wait, so the next call may try
    // again.
    retryInstallWhenIdle: () =>
      retry().catch((error) => log('warn', `idle install retry threw, skipping this tick: ${errorText(error)}`)),
    noteWake() {
      lastWakeAt = clock.monotonic()
    },
    setCallActive(active: boolean) {
      callActive = active
    },
  }
}
