/*
 * Opens one media store and binds its methods to the media channels unchanged. All of these
 * channels share that store, so the calls that make up a stepwise write reach the same object as
 * the plain reads and writes.
 */
import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { openMediaStore } from '../media/index.ts'

export function registerMediaHandlers(): void {
  const store = openMediaStore()
  // The methods are passed without their object, here and below, so they must work without `store`
  // as their `this`.
  handle(CH.media.write, store.write)
  handle(CH.media.read, store.read)
  handle(CH.media.readRange, store.readRange)
  handle(CH.media.has, store.has)
  handle(CH.media.readQuarantined, store.readQuarantined)
  handle(CH.media.delete, store.delete)
  handle(CH.media.unsent, store.unsent)
  handle(CH.media.export, store.export)
  handle(CH.media.stats, store.stats)
  handle(CH.media.clear, store.clear)
  handle(CH.media.cleanup, store.cleanup)
  handle(CH.media.writeBegin, store.writeBegin)
  handle(CH.media.writeResume, store.writeResume)
  handle(CH.media.writeAppend, store.writeAppend)
  handle(CH.media.writeFinish, store.writeFinish)
  handle(CH.media.writeAbort, store.writeAbort)
  handle(CH.media.writeKeep, store.writeKeep)
  handle(CH.media.partialDiscard, store.partialDiscard)
  handle(CH.media.partialClear, store.partialClear)
}
