/*
 * Stores a marker from the page along with the current user's id, and later takes it back for
 * whoever is current then; the page never supplies the id.
 */
import { app } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { systemClock } from '../../shared/clock.ts'
import { handle } from '../ipc.ts'
import { currentUserId } from '../session/index.ts'
import { createRejoinStore } from '../update/rejoin-marker.ts'

export function registerRejoinHandlers(): void {
  const rejoin = createRejoinStore(app.getPath('userData'), systemClock)
  handle(CH.update.prepareRejoin, async (marker) => rejoin.store(marker, await currentUserId()))
  handle(CH.update.getRejoin, async () => rejoin.take(await currentUserId()))
}
