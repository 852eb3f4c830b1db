/*
 * Takes in one file over a channel, writes it to a destination and confirms it to the sender. A
 * matching `meta` opens the destination, binary payloads are then written in turn, and `eof` has
 * the whole file hashed, compared and finalized before `done` goes out. `held`, the count of bytes
 * written, links these steps: it bounds each payload, feeds progress and is what `resume` frames
 * report.
 */
import type { MetaFrame } from './control-frames.ts'
import { attempt, ChannelFailure, failureOf, protocolFailure } from './failure.ts'
import type { FileChannelCallbacks, FileDestination, Side, Wire } from './types.ts'

const REPORT_EVERY_BYTES = 2 ** 20

export function createReceiver(wire: Wire, destination: FileDestination, callbacks: FileChannelCallbacks): Side {
  const { size } = wire
  /** Set once the stream has begun. */
  let announced: MetaFrame | undefined
  let held = 0
  let reported = 0

  function reportHeld() {
    reported = held
    wire.sendFrame({ t: 'resume', offset: held })
  }

  async function onMeta(meta: MetaFrame) {
    if (meta.transferId !== wire.transferId) throw protocolFailure('meta transferId mismatch')
    // A sender may repeat `meta` until a `resume` reaches it, so one that comes after the opening
    // is dropped.
    if (announced) return
    if (meta.size !== size || (wire.sha256 !== '' && meta.sha256 !== wire.sha256)) {
      throw protocolFailure('meta does not match this transfer')
    }
    callbacks.onMeta?.({ name: meta.name, mime: meta.mime })
    held = await attempt('open', destination.getResumeOffset())
    announced = meta
    wire.onProgress(held)
    // The first starts the stream. The second tells the sender that reports will follow, and to wait for them.
    reportHeld()
    reportHeld()
  }

  async function onBytes(data: unknown) {
    if (!announced || !(data instanceof ArrayBuffer)) throw protocolFailure('unexpected binary payload')
    const bytes = new Uint8Array(data)
    const end = held + bytes.length
    if (end > size) throw protocolFailure('over-run past declared size')
    await attempt('write', destination.writeChunk(bytes))
    // Moves only after the write has succeeded, so a `resume` never reports bytes that the
    // destination lacks.
    held = end
    wire.onProgress(held)
    // With chunks of 64 KiB this reports after every 16th.
    if (held - reported >= REPORT_EVERY_BYTES) reportHeld()
  }

  async function onEof({ sha256 }: MetaFrame) {
    if (held !== size) throw protocolFailure(`file ended at ${held} of ${size} bytes`)
    const hash = await attempt('hash', destination.hashReceived())
    // Hashing takes time, and a transfer that ended meanwhile must not be finalized.
    if (wire.hasEnded()) return
    if (sha256 !== '' && hash !== sha256) throw new ChannelFailure('hash-mismatch', 'sha256 mismatch', false)
    try {
      await destination.finalize?.()
    } catch (error) {
      // The sender has sent everything and waits for `done`, so it has to hear that none will
      // come.
      wire.sendFrame({ t: 'abort', reason: 'finalize-failed' })
      throw failureOf('finalize', error)
    }
    wire.sendFrame({ t: 'done' })
    wire.succeed()
  }

  return {
    onFrame(frame) {
      if (frame.t === 'meta') return onMeta(frame)
      if (frame.t === 'eof' && announced) return onEof(announced)
      throw protocolFailure(`unexpected frame ${frame.t} on receiver`)
    },
    onBytes,
    moved: () => held,
    isComplete: () => announced !== undefined && held >= size,
  }
}
