/*
 * Holds at most one blocker against display sleep; its id is kept while held, so a repeated hold
 * or release changes nothing.
 */
import { powerSaveBlocker } from 'electron'
import { log } from '../log.ts'

let blockerId: number | undefined

export function holdScreenAwake(): void {
  // Compared with undefined, so that an id of 0 would count as held.
  if (blockerId !== undefined) return
  blockerId = powerSaveBlocker.start('prevent-display-sleep')
  log('info', `screen awake: held for the call (blocker ${blockerId})`)
}

export function releaseScreenAwake(): void {
  if (blockerId === undefined) return
  powerSaveBlocker.stop(blockerId)
  log('info', `screen awake: released (blocker ${blockerId})`)
  blockerId = undefined
}
