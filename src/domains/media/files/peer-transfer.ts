/*
 * Moves one file straight between two devices over a file channel, as sender or receiver depending
 * on the kind of `local`. `runPeerTransfer` joins the connection settings with a source that reads
 * the picked file or a destination that writes to disk, then starts the channel. The callbacks
 * turn the channel's outcome into a view update and a `file-complete` frame, and aborting the
 * attempt closes the channel.
 */
import { FileChannel } from '../channel/file-channel.ts'
import type { FileChannelCallbacks, FileChannelOptions, FileDestination, FileSource } from '../channel/types.ts'
import type { Attempt } from './attempt.ts'
import type { ReceiveLocal, SendLocal, TransferLocal } from './context.ts'

export type MakeChannel = (options: FileChannelOptions) => Pick<FileChannel, 'start' | 'close'>

export const realChannel: MakeChannel = (options) => new FileChannel(options)

const sourceOf = ({ view }: Attempt, { file }: SendLocal): FileSource => ({
  role: 'send',
  fileName: view.name,
  mime: view.mime,
  // `slice` stops at the end of the file, so the last read may be shorter: offset 8 and length 4
  // in a file of 10 bytes give 2 bytes.
  readChunk: async (offset, length) => new Uint8Array(await file.slice(offset, offset + length).arrayBuffer()),
})

const destinationOf = ({ context: { disk }, commit }: Attempt, { saveId }: ReceiveLocal): FileDestination => ({
  role: 'receive',
  getResumeOffset: () => disk().writeOpen(saveId, true),
  writeChunk: (bytes) => disk().writeAppend(saveId, bytes),
  hashReceived: () => disk().hash(saveId),
  finalize: () => commit(saveId),
})

/** Runs the transfer from device to device, until it ends or the attempt is aborted. */
export function runPeerTransfer(attempt: Attempt, local: TransferLocal, room: string, makeChannel: MakeChannel) {
  const { context, view, send, update } = attempt
  const { transferId, size, sha256 = '' } = view
  const { serverUrl, selfName, getIceServers, getSessionId } = context.settings()

  function onDone() {
    send({ type: 'file-complete', transferId, ok: true })
    update({ phase: 'completed', progress: 1 })
  }

  // The file was committed just as the last attempt was called off.
  if (context.held.get().has(transferId)) return onDone()

  const callbacks: FileChannelCallbacks = {
    onProgress: attempt.onProgress,
    onDone,
    onError({ message, resumable }) {
      // A resumable failure keeps the partial save, because the next attempt asks it for its
      // offset.
      if (local.kind === 'receive' && !resumable) void attempt.discard(local.saveId)
      update({ phase: 'failed', error: message, resumable })
      send({ type: 'file-complete', transferId, ok: false })
    },
  }
  const channel = makeChannel({
    ...{ serverUrl, room, name: selfName, iceServers: getIceServers(), getSessionId, peerUserId: view.otherUserId },
    ...{ transferId, size, sha256, callbacks },
    ...(local.kind === 'send' ? sourceOf(attempt, local) : destinationOf(attempt, local)),
  })
  attempt.signal.addEventListener('abort', () => channel.close())
  // Set before `start`, so that an outcome the channel reports can't be followed by this earlier
  // phase.
  update({ phase: 'transferring' })
  channel.start()
}
