/*
 * Ties the page's update channels to the updater, which is fetched once at registration, and
 * registers the rejoin handlers along with them.
 */
import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { copyKind, getUpdater } from '../update/index.ts'
import { registerRejoinHandlers } from './rejoin.ts'

export function registerUpdateHandlers(): void {
  const updater = getUpdater()
  handle(CH.update.check, updater.requestCheck)
  handle(CH.update.restart, updater.restart)
  // Only an exact false ends the call; a missing or odd value counts as active.
  handle(CH.update.setCallActive, (active) => updater.setCallActive(active !== false))
  handle(CH.update.setServer, updater.setServer)
  handle(CH.update.canSelfUpdate, () => copyKind() !== 'stray')
  handle(CH.update.getFailedInstall, () => {
    // A page asks this once, when it has begun to listen.
    updater.repeatStatus()
    return updater.takeFailedInstall()
  })
  registerRejoinHandlers()
}
