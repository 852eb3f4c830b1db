/*
 * Turns a direct session into a file channel between two devices, with the media store at either
 * end. A send reads its chunks from the store through `storedReader`; a receive hands its opening,
 * writing and finishing to a `StoredReceive`. Both take the file's identity from the session and
 * translate the channel's callbacks into those of the host. A receive must also settle what
 * becomes of its partial bytes, whether the channel fails or the caller closes it.
 */
import type { MediaOrigin } from '../../../../bridge/records.ts'
import { MEDIA_DIRECT_CHUNK_BYTES, MEDIA_DIRECT_REPEAT_META_MS } from '../../../../shared/limits.ts'
import type { GatewayEnvironment } from '../../../ground/gateway/socket.ts'
import { FileChannel } from '../channel/file-channel.ts'
import type { FileChannelCallbacks, FileRoom } from '../channel/types.ts'
import type { MediaStore } from '../transport/store.ts'
import type { DirectCallbacks, DirectHandle, MediaSession } from './host.ts'
import type { Partials } from './partials.ts'
import { StoredReceive, storedReader } from './stored-item.ts'

export interface DirectTransfer {
  session: MediaSession
  room: FileRoom
  store: MediaStore
  /** The item's own side of the store, then the other. */
  origins: [MediaOrigin, MediaOrigin]
  callbacks: DirectCallbacks
  environment?: GatewayEnvironment
}

/**
 * Both ends derive these from their own session, and the receiver refuses a `meta` that differs.
 */
const announced = ({ mediaId, bytes, sha256 }: MediaSession) => ({ transferId: mediaId, size: bytes, sha256 })

const passedOn = (callbacks: DirectCallbacks): FileChannelCallbacks => ({
  // 1.5 MiB of 3 MiB gives 0.5. An empty item would divide zero by zero, so it gives 0.
  onProgress: (moved, total) => callbacks.onProgress(total > 0 ? moved / total : 0),
  onMeta: ({ name }) => void (name && callbacks.onName?.(name)),
  onDone: callbacks.onDone,
  onError: ({ kind }) => callbacks.onError(kind),
})

export function startSend(transfer: DirectTransfer, name: string | null): DirectHandle {
  const { session, room, store, origins, callbacks, environment } = transfer
  const channel = new FileChannel(
    {
      ...room,
      ...announced(session),
      role: 'send',
      chunkSize: MEDIA_DIRECT_CHUNK_BYTES,
      repeatMetaMs: MEDIA_DIRECT_REPEAT_META_MS,
      fileName: name ?? undefined,
      mime: session.mime,
      readChunk: storedReader(store, session, origins),
      callbacks: passedOn(callbacks),
    },
    environment,
  )
  channel.start()
  return channel
}

export function startReceive(transfer: DirectTransfer, partials: Partials): DirectHandle {
  const { session, room, store, origins, callbacks, environment } = transfer
  const receive = new StoredReceive(store, partials, session, origins[0])
  const channel = new FileChannel(
    {
      ...room,
      ...announced(session),
      role: 'receive',
      getResumeOffset: () => receive.open(),
      writeChunk: (bytes) => receive.write(bytes),
      // No `finalize` is given, so this is the channel's last call into the store.
      hashReceived: () => receive.finish(),
      callbacks: {
        ...passedOn(callbacks),
        // `endAfter` comes first, so that the kept fraction is already settled when the caller
        // hears of the failure.
        onError(error) {
          receive.endAfter(error)
          callbacks.onError(error.kind)
        },
      },
    },
    environment,
  )
  channel.start()
  return {
    close({ keep }) {
      // The last store step is left to complete, and the channel stays open for it.
      if (keep && receive.isFiling) return
      // Decided here because the channel reports nothing after `close`, so `endAfter` won't run.
      if (keep) receive.keep()
      else receive.drop()
      channel.close()
    },
  }
}
