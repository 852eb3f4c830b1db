/*
 * Joins the bridge's update calls to a store and to toasts. `listen` fills the store from pushed
 * statuses and two questions asked once per call, while `restart` and `retry` act for the person.
 * The code here records what happened and leaves the choice of banner to `pickBanner`. Without a
 * bridge nothing is heard and `restart` returns false.
 */
import type { Bridge } from '../../../bridge/api.ts'
import { createStore } from '../../ground/state/store.ts'
import type { ShowToast, ToastKind } from '../../ground/ui/feedback/index.ts'
import { NO_FAILURES, NOTHING_HEARD, retryAction, versionSuffix, withBlocked, withStatus } from './banner.ts'

export type UpdateBridge = Pick<
  Bridge,
  'onUpdateStatus' | 'getFailedInstall' | 'canSelfUpdate' | 'restartToUpdate' | 'checkForUpdate'
>

const warnUnanswered = (error: unknown) => console.warn('[update] the main process gave no answer', error)

/** The page's side of updating: the state that the main process reports, and the person's actions. */
export function createUpdates(bridge: UpdateBridge | undefined, toast: ShowToast) {
  const state = createStore(NOTHING_HEARD)
  // Kept outside `listen`, so a second subscription doesn't announce the download again, and
  // neither do the progress statuses that follow the first one.
  let announcedDownload = false

  // Updates don't depend on the account, so a sign-out keeps these.
  const say = (text: string, kind: ToastKind) => toast(text, kind, { ofAccount: false, key: `update:${text}` })

  function listen() {
    if (!bridge) return
    const stop = bridge.onUpdateStatus((status) => {
      state.update((before) => withStatus(before, status))
      if (status.state !== 'downloading' || announcedDownload) return
      announcedDownload = true
      say(`Downloading update${versionSuffix(status.version)}…`, 'info')
    })
    bridge.getFailedInstall().then((startupFailure) => {
      // The main process reports the failure only once: a later "none" must not clear it.
      if (startupFailure) state.update((before) => ({ ...before, startupFailure }))
    }, warnUnanswered)
    bridge.canSelfUpdate().then((can) => {
      // The state starts out as able to update, so only a "no" has to be written.
      if (!can) state.update((before) => ({ ...before, selfUpdatable: false }))
    }, warnUnanswered)
    return stop
  }

  async function restart(): Promise<boolean> {
    try {
      const result = await bridge?.restartToUpdate()
      // No result means that there is no bridge, which counts as not restarted. Only a refusal
      // goes on to the lines below.
      if (!result || result.ok) return result !== undefined
      if (result.code === 'UNVERIFIED') say('The update could not be verified, so it was not installed.', 'error')
      else {
        state.update(withBlocked)
        say('Windows blocked the installer — Palvorin is still on this version.', 'error')
      }
    } catch {
      say('Could not restart to update — please relaunch manually.', 'error')
    }
    return false
  }

  async function recheck() {
    if (!bridge) return
    say('Checking for the update again…', 'info')
    try {
      const result = await bridge.checkForUpdate()
      // Other reasons for not checking get no toast of their own.
      const isThrottled = !result.checked && result.reason === 'throttled'
      if (isThrottled) say('Just checked a moment ago — try again in a minute.', 'warn')
    } catch {
      say('Could not check for the update.', 'error')
    }
  }

  return {
    state,
    listen,
    restart,
    // `install` lets the caller wrap the restart in steps of its own. It isn't called when the
    // state leads to a recheck.
    retry: async (install: () => unknown = restart) =>
      void (await (retryAction(state.get()) === 'install' ? install() : recheck())),
    // Clears the three failures but keeps the status, so an update that is ready can still be
    // offered.
    dismiss: () => state.update((before) => ({ ...before, ...NO_FAILURES })),
  }
}
