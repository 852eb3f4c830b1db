// The gateway's slice for files between friends, and for the uploads of profile pictures and community icons.
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { ServerFrame, ServerFrameOf, TransferClientFrame } from '../../../../shared/frames/index.ts'
import type { GatewayChannel } from '../../../ground/gateway/channel.ts'
import { domainContext, type Slice, selectorHook, useSlice } from '../../../ground/gateway/slice.ts'
import { createStore } from '../../../ground/state/store.ts'
import { createWaiters } from '../sync/waiters.ts'
import { applyFileFrame, type FilesState, NO_TRANSFERS, withTransfers } from './frames.ts'
import { createImageUploads } from './image-uploads.ts'
import { patchTransfer, type TransferPatch } from './transfer-map.ts'

type FileSyncOptions = Pick<GatewayChannel, 'send' | 'selfIdRef'>

export function createFileSync(options: () => FileSyncOptions, clock: Clock = systemClock) {
  const state = createStore(NO_TRANSFERS)
  const images = createImageUploads((frame) => options().send(frame), clock)
  const relayUrls = createWaiters<string | null>(clock, null)
  const relayGrants = createWaiters<ServerFrameOf<'file-relay-grant'> | null>(clock, null)
  const send = (frame: TransferClientFrame) => options().send(frame)

  return {
    state,
    actions: {
      ...images.actions,
      send,
      updateTransfer: (transferId: string, patch: TransferPatch) =>
        state.update((held) => withTransfers(held, patchTransfer(held.transfers, transferId, patch))),
      /** For a download whose address has expired. Null when the server doesn't answer. */
      renewRelayUrl: async (transferId: string) =>
        send({ type: 'file-relay-fetch', transferId }) ? relayUrls.wait(transferId) : null,
      /** For an upload that failed. Null when the server doesn't answer. */
      renewRelayGrant: async (transferId: string, cipherSize: number) =>
        send({ type: 'file-relay-request', transferId, cipherSize }) ? relayGrants.wait(transferId) : null,
    },
    handle(frame: ServerFrame) {
      if (frame.type === 'avatar-upload-grant' || frame.type === 'community-icon-upload-grant') images.onGrant(frame)
      if (frame.type === 'file-relay-url') relayUrls.settle(frame.transferId, frame.url)
      if (frame.type === 'file-relay-grant') relayGrants.settle(frame.transferId, frame)
      state.update((held) => applyFileFrame(held, frame, options().selfIdRef.current, clock.now()))
    },
    reset() {
      images.reset()
      relayUrls.giveUpAll()
      relayGrants.giveUpAll()
      state.set(NO_TRANSFERS)
    },
  }
}

export type FilesApi = FilesState & ReturnType<typeof createFileSync>['actions']

export const useFileSync = (options: FileSyncOptions): Slice<FilesApi> => useSlice(options, createFileSync)

export const FilesContext = domainContext<FilesApi>('useFilesApi')
export const useFilesApi = selectorHook(FilesContext)
