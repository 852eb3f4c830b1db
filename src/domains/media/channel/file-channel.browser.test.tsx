/*
 * Sends files between two real `FileChannel`s in a browser, joined by a room that the test plays
 * itself. `playTransfer` makes the file, a disk in memory and both ends, and each test replaces
 * single methods or options to cut, slow down or falsify the transfer. The disk outlives the
 * channels, so a second `receive()` resumes where the first one stopped. Every end settles one
 * promise, with 'done' or with the error, and the tests compare those of both sides.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { sha256Hex } from '../../../../shared/media/web-crypto.ts'
import { FileChannel } from './file-channel.ts'
import { MAX_UNWRITTEN_BYTES } from './sender.ts'
import { playRoom } from './test-room.ts'
import type { FileChannelError, FileChannelOptions, FileDestination, FileSource } from './types.ts'

const MIB = 2 ** 20
const SLOW = { timeout: 120_000 } // megabytes over a real connection, on a busy machine

type Changes = Partial<Pick<FileChannelOptions, 'sha256' | 'size' | 'transferId' | 'peerUserId'>>

/** Ann has the file, and Ben the disk. */
async function playTransfer(size: number, room = playRoom()) {
  // The pattern repeats after 251 bytes, a prime, so a block that lands a power of two away from
  // its place changes the hash.
  const file = new Uint8Array(size).map((_, at) => at % 251)
  const sha256 = await sha256Hex(file)
  // `held` is both the write position and the offset from which a later attempt resumes.
  const disk = { bytes: new Uint8Array(size), held: 0, committed: false }
  const reads: number[] = []
  const source: FileSource = {
    role: 'send',
    async readChunk(offset, length) {
      reads.push(offset)
      return file.slice(offset, offset + length)
    },
  }
  const destination: FileDestination = {
    role: 'receive',
    getResumeOffset: async () => disk.held,
    async writeChunk(bytes) {
      disk.bytes.set(bytes, disk.held)
      disk.held += bytes.length
    },
    hashReceived: () => sha256Hex(disk.bytes.slice(0, disk.held)),
    finalize: async () => void Object.assign(disk, { committed: true }),
  }

  // `changes` is spread after `end`, so a test can replace one method or option. The callbacks
  // come last and can't be replaced.
  function join(user: string, end: FileSource | FileDestination, changes: Changes) {
    const { promise: ended, resolve } = Promise.withResolvers<FileChannelError | 'done'>()
    const where = { serverUrl: 'wss://rooms', room: 'r', name: user, iceServers: [], getSessionId: () => user }
    const callbacks = { onDone: () => resolve('done'), onError: resolve }
    const channel = new FileChannel(
      { ...where, transferId: 't', size, sha256, ...end, ...changes, callbacks },
      room.environment,
    )
    // Closes the channel also when the test fails halfway. It does nothing on a channel that has
    // ended by itself.
    onTestFinished(() => channel.close())
    channel.start()
    return { channel, ended }
  }

  const send = (changes: Changes & Partial<FileSource> = {}) => join('ann', source, { peerUserId: 'ben', ...changes })
  const receive = (changes: Changes & Partial<FileDestination> = {}) =>
    join('ben', destination, { peerUserId: 'ann', ...changes })
  return { room, sha256, disk, reads, source, destination, join, send, receive }
}

const outcomes = (...ends: { ended: Promise<unknown> }[]) => Promise.all(ends.map(({ ended }) => ended))

// The sizes cover a file without any bytes, a single byte, and one that doesn't end on a round
// boundary.
test.each([0, 1, MIB + 7])('a file of %i bytes arrives, also when the receiver knows no hash', SLOW, async (size) => {
  const { send, receive, disk, destination, sha256 } = await playTransfer(size)
  expect(await outcomes(send(), receive({ sha256: '' }))).toEqual(['done', 'done'])
  expect([await destination.hashReceived(), disk.committed]).toEqual([sha256, true])
})

test('after a cut, the next attempt reads only what is missing', SLOW, async () => {
  const { send, receive, disk, destination, reads, sha256 } = await playTransfer(3 * MIB)
  const sender = send()
  const cut = receive({
    async writeChunk(bytes) {
      // Whole chunks are written up to 1 MiB. Of the next chunk only 1001 bytes reach the disk, as
      // if the cut came in the middle of a write.
      await destination.writeChunk(bytes.slice(0, disk.held >= MIB ? 1001 : undefined))
      if (disk.held > MIB) cut.channel.close()
    },
  })
  expect(await sender.ended).toMatchObject({ kind: 'connection', resumable: true })

  // Forgets the reads of the first attempt, so that `reads[0]` is where the second one begins.
  reads.length = 0
  expect(await outcomes(receive(), send())).toEqual(['done', 'done'])
  expect([reads[0], await destination.hashReceived()]).toEqual([MIB + 1001, sha256])
})

test('a file that is whole is kept, though its sender leaves during the last check', SLOW, async () => {
  const { send, receive, disk, destination } = await playTransfer(1000)
  const sendAsEver = RTCDataChannel.prototype.send
  const replies: RTCDataChannel[] = []
  const spy = vi.spyOn(RTCDataChannel.prototype, 'send').mockImplementation(function (this: RTCDataChannel, data) {
    // Only the receiver sends `resume`, so this catches the receiver's own end of the data
    // channel.
    if (String(data).includes('"resume"')) replies.push(this)
    Reflect.apply(sendAsEver, this, [data])
  })
  onTestFinished(() => spy.mockRestore())
  const sender = send()
  const receiver = receive({
    async hashReceived() {
      sender.channel.close()
      // Waits until the receiver's channel is closed as well. That failure now stands in the queue
      // behind the running check, and by its turn the transfer has succeeded.
      await vi.waitFor(() => expect(replies[0]?.readyState).toBe('closed'), SLOW)
      return destination.hashReceived()
    },
  })
  expect([await receiver.ended, disk.committed]).toEqual(['done', true])
})

test('the sender waits for a slow disk', SLOW, async () => {
  // 6 MiB more than may be unwritten, so the sender has to stop before the end of the file.
  const { send, receive, disk, source, destination, reads } = await playTransfer(MAX_UNWRITTEN_BYTES + 6 * MIB)
  // No write finishes until this resolves, so `disk.held` stays 0 while the sender runs ahead.
  const diskWakes = Promise.withResolvers<void>()
  let mostAhead = 0
  const ends = outcomes(
    send({
      readChunk(offset, length) {
        // The end of the requested chunk minus what is on disk: the furthest the sender has ever
        // been ahead.
        mostAhead = Math.max(mostAhead, offset + length - disk.held)
        return source.readChunk(offset, length)
      },
    }),
    receive({ writeChunk: (bytes) => diskWakes.promise.then(() => destination.writeChunk(bytes)) }),
  )
  await vi.waitFor(() => expect(mostAhead).toBeGreaterThanOrEqual(MAX_UNWRITTEN_BYTES), SLOW)
  // A sender that didn't wait would go on once its buffer has drained.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  diskWakes.resolve()
  expect(await ends).toEqual(['done', 'done'])
  // The sender went exactly to the limit and not beyond, and as many distinct offsets as reads
  // means that no chunk was read twice.
  expect([mostAhead, new Set(reads).size]).toEqual([MAX_UNWRITTEN_BYTES, reads.length])
})

test('a file that ends short is refused, though nobody knows a hash', SLOW, async () => {
  const { send, receive, disk } = await playTransfer(1000)
  const lie = RTCDataChannel.prototype.send
  const spy = vi.spyOn(RTCDataChannel.prototype, 'send').mockImplementation(function (this: RTCDataChannel, data) {
    // Cuts only the bytes. The control frames are strings and pass whole, so `eof` still arrives
    // after 600 of the 1000 bytes.
    Reflect.apply(lie, this, [data instanceof Uint8Array ? data.slice(0, 600) : data])
  })
  onTestFinished(() => spy.mockRestore())
  // The receiver finds the fault and names it in full. The sender learns only the kind, through
  // the abort frame.
  expect(await outcomes(receive({ sha256: '' }), send({ sha256: '' }))).toEqual([
    { kind: 'protocol', resumable: false, message: 'file ended at 600 of 1000 bytes' },
    { kind: 'aborted', resumable: true, message: 'peer aborted: protocol' },
  ])
  expect(disk.committed).toBe(false)
})

const fails = () => Promise.reject(new Error('disk full'))

test.each<[string, Parameters<Awaited<ReturnType<typeof playTransfer>>['receive']>[0], string]>([
  ['sha256 mismatch', { hashReceived: async () => 'other' }, 'hash-mismatch'],
  ['finalize failed: disk full', { finalize: fails }, 'finalize-failed'],
  ['write failed: disk full', { writeChunk: fails }, 'connection'],
  ['meta transferId mismatch', { transferId: 'another' }, 'protocol'],
  ['meta does not match this transfer', { size: 999 }, 'protocol'],
])('"%s" ends both sides, and nothing is committed', SLOW, async (message, changes, reason) => {
  // The changes go to the receiver alone, so the sender's metadata stays true and the receiver is
  // the one that refuses.
  const { send, receive, disk } = await playTransfer(1000)
  expect(await outcomes(receive(changes), send())).toMatchObject([{ message }, { message: `peer aborted: ${reason}` }])
  expect(disk.committed).toBe(false)
})

test('a stranger in the room gets no offer and no answer, and no leaving ends an open channel', SLOW, async () => {
  const { room, send, receive, join, source, destination } = await playTransfer(MIB)
  const stolen = vi.fn(destination.writeChunk)
  // Eve poses as the receiver for Ann, then as the sender for Ben. Her user id is still `eve`,
  // which is what the other ends compare with their `peerUserId`.
  join('eve', { ...destination, writeChunk: stolen }, { peerUserId: 'ann' })
  join('eve', source, { peerUserId: 'ben' })
  // Both of Eve's sockets are in the room before Ben and Ann join, so she is the first that each
  // of them meets.
  await expect.poll(() => room.members.size).toBe(2)
  const receiver = receive({
    async getResumeOffset() {
      // The receiver is asked for its offset over the open data channel. From then on a
      // `peer-left`, even for the real peer, must not end the transfer.
      for (const id of room.members.keys()) room.tellAll({ type: 'peer-left', id })
      return 0
    },
  })
  // Ann hasn't joined yet, so this offer is Eve's. Ben has to leave it unanswered and still take
  // Ann's.
  await vi.waitFor(() => expect(room.relayed).toContainEqual({ type: 'offer', to: 'ben' }), SLOW)
  expect(await outcomes(receiver, send())).toEqual(['done', 'done'])
  expect([stolen.mock.calls, room.relayed.filter(({ to }) => to === 'eve')]).toEqual([[], []])
})

test('without a peer it gives up after a minute, not counting the computer’s sleep', async () => {
  const clock = manualClock()
  const { send } = await playTransfer(1, playRoom(clock))
  const onEnd = vi.fn()
  const ended = send().ended.then(onEnd)
  // The jump stands for ten minutes of sleep. Only the time that is advanced counts: 55 s is too
  // short, and 65 s is past the limit of 60.
  clock.jump(600_000)
  clock.advance(55_000)
  // Lets a callback that is already due run, so that the check below would notice an early end.
  await Promise.resolve()
  expect(onEnd).not.toHaveBeenCalled()
  clock.advance(10_000)
  await ended
  expect(onEnd).toHaveBeenCalledWith({ kind: 'connection', resumable: true, message: 'stalled: no data for 60s' })
})
