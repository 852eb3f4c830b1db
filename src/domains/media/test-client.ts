import type { MediaClient } from './client.ts'
import { createMediaCore } from './transport/media-core.ts'
import type { MediaFace } from './transport/ports.ts'

const neverCalled = () => () => {}

/** The media slice of a client that is offline. */
export const offlineMediaFace = (): MediaFace => ({
  requestUpload: async () => ({ ok: false, reason: 'offline' }),
  prepareChannelEpoch: async () => null,
  requestUrl: async () => ({ ok: false, reason: 'retry' }),
  reportBadReserve() {},
  requestUsage: async () => null,
  removeServerCopy: async () => null,
  requestMedia: async () => 'retry',
  onKeysArrived: neverCalled,
  onUsage: neverCalled,
  onRequestState: neverCalled,
  onReconnect: neverCalled,
  onUnsent: neverCalled,
})

/** A client without server or store. A test replaces the members that it needs. */
export function idleMediaClient(): MediaClient {
  const options = { media: offlineMediaFace(), selfId: 'me', isFriend: () => true, autoDownload: false }
  return { ...createMediaCore(() => options, undefined).client, directOn: false, canRequest: false }
}
