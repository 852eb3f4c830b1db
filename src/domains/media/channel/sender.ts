/*
 * Sends one file over a data channel, no faster than the channel drains and the receiver writes.
 * Opening the channel announces the file, the first `resume` starts `pump` at the offset the
 * receiver holds, and later ones only raise `sendUpTo`. `pump` sends chunk after chunk, sleeping
 * in `waitWhile` when blocked, then sends `eof`; the receiver's `done` completes the transfer.
 */
import { type ChannelFailure, connectionFailure, failureOf, protocolFailure } from './failure.ts'
import type { FileSource, Side, Wire } from './types.ts'

const FILE_CHUNK_SIZE = 64 * 2 ** 10
const BUFFER_HIGH_WATER = 4 * 2 ** 20
const BUFFER_LOW_WATER = 2 ** 20
const DRAIN_POLL_MS = 100
/** What is sent and not yet written waits in the receiver's memory. */
export const MAX_UNWRITTEN_BYTES = 16 * 2 ** 20

export function createSender(wire: Wire, source: FileSource, fail: (failure: ChannelFailure) => void): Side {
  const { transferId, size, sha256, clock } = wire
  const { chunkSize = FILE_CHUNK_SIZE, fileName: name, mime, repeatMetaMs } = source
  let channel: RTCDataChannel | undefined
  let streaming = false
  let offset = 0
  /** Stays unbounded with a receiver that never reports what it has written. */
  let sendUpTo = Number.POSITIVE_INFINITY
  let wake = () => {}
  let stopMeta = () => {}

  const buffered = () => channel?.bufferedAmount ?? 0
  // The buffer also counts control frames, so it can exceed `offset` at the start; the clamp keeps
  // that from going negative.
  const moved = () => Math.max(0, offset - buffered())
  const sendMeta = () => wire.sendFrame({ t: 'meta', transferId, size, sha256, name, mime })

  async function waitWhile(isBlocked: () => boolean) {
    while (isBlocked() && !wire.hasEnded()) {
      const woken = new Promise<void>((resolve) => {
        wake = resolve
      })
      // `wake` is the current `resolve`. The timer looks again after 100 ms even if no event
      // comes, and is cancelled once woken.
      await woken.finally(clock.after(DRAIN_POLL_MS, wake))
    }
  }

  async function sendChunk() {
    const length = Math.min(chunkSize, size - offset)
    // Pausing at 4 MiB and going on at 1 MiB lets 48 chunks of 64 KiB drain per pause.
    if (buffered() >= BUFFER_HIGH_WATER) await waitWhile(() => buffered() > BUFFER_LOW_WATER)
    await waitWhile(() => offset + length > sendUpTo)
    if (wire.hasEnded()) return
    const bytes = await source.readChunk(offset, length)
    if (wire.hasEnded()) return
    // An empty read would leave `offset` where it is and loop forever.
    if (bytes.length === 0) throw connectionFailure('source read returned 0 bytes before EOF')
    if (channel?.readyState !== 'open') throw connectionFailure('channel not open during pump')
    channel.send(bytes)
    offset += bytes.length
    wire.onProgress(moved())
  }

  async function pump() {
    while (offset < size && !wire.hasEnded()) await sendChunk()
    wire.sendFrame({ t: 'eof' })
  }

  function onResume(held: number) {
    if (streaming) {
      // With 1 MiB written, sending may go up to byte 17 MiB.
      sendUpTo = held + MAX_UNWRITTEN_BYTES
      return wake()
    }
    streaming = true
    offset = Math.min(held, size)
    stopMeta()
    pump().catch((error) => fail(failureOf('pump', error)))
  }

  return {
    onOpen(opened) {
      channel = opened
      channel.bufferedAmountLowThreshold = BUFFER_LOW_WATER
      channel.onbufferedamountlow = () => wake()
      sendMeta()
      if (repeatMetaMs) stopMeta = clock.every(repeatMetaMs, sendMeta)
    },
    onFrame(frame) {
      if (frame.t === 'resume') return onResume(frame.offset)
      if (frame.t === 'done') return wire.succeed()
      throw protocolFailure(`unexpected frame ${frame.t} on sender`)
    },
    moved,
    isComplete: () => streaming && moved() >= size,
    stop() {
      stopMeta()
      wake()
    },
  }
}
