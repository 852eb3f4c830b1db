import koffi from 'koffi'
import { dll } from '../dll.ts'
import { type ComObject, closeHandle, guid, method, numberFrom, objectFrom, release } from './com.ts'
import { CHANNELS, SAMPLE_RATE } from './format.ts'

const CAPTURE_CLIENT = guid('C8ADBD64-E71E-48A0-A4DE-185C395CD317')
const SHARED = 0
const STREAM = { loopback: 0x2_0000, signalled: 0x4_0000, converted: 0x8800_0000 }
const SILENT_PACKET = 2
const FLOAT_FORMAT = 3
/** 200 ms, in units of 100 ns. */
const BUFFER_DURATION = 2_000_000
const READ_EVERY_MS = 10

const createEvent = dll('kernel32.dll')('intptr CreateEventW(void *security, int manual, int set, str16 name)')
const initialize = method('Initialize', 3, ['int', 'uint', 'int64', 'int64', 'void *', 'void *'])
const start = method('Start', 10)
const setEventHandle = method('SetEventHandle', 13, ['intptr'])
const getService = method('GetService', 14, ['void *', 'void *'])
const getBuffer = method('GetBuffer', 3, ['void *', 'void *', 'void *', 'void *', 'void *'])
const releaseBuffer = method('ReleaseBuffer', 4, ['uint'])
const getNextPacketSize = method('GetNextPacketSize', 5, ['void *'])

/** A process-loopback client has no format of its own to ask for. */
function waveFormat(): Buffer {
  const frameBytes = CHANNELS * Float32Array.BYTES_PER_ELEMENT
  const format = Buffer.alloc(18)
  format.writeUInt16LE(FLOAT_FORMAT, 0)
  format.writeUInt16LE(CHANNELS, 2)
  format.writeUInt32LE(SAMPLE_RATE, 4)
  format.writeUInt32LE(SAMPLE_RATE * frameBytes, 8)
  format.writeUInt16LE(frameBytes, 12)
  format.writeUInt16LE(Float32Array.BYTES_PER_ELEMENT * 8, 14)
  return format
}

function readPacket(reader: ComObject): Float32Array {
  const [data, frames, flags] = [new BigUint64Array(1), new Uint32Array(1), new Uint32Array(1)]
  getBuffer(reader, data, frames, flags, null, null)
  const samples = (frames[0] ?? 0) * CHANNELS
  const silent = samples === 0 || (flags[0] ?? 0) & SILENT_PACKET
  // A copy: Electron allows no view of native memory.
  const pcm = silent ? new Float32Array(samples) : koffi.decode(data[0], 'float', samples)
  releaseBuffer(reader, frames[0])
  return pcm
}

/** Takes over an activated audio client. Returns the function that ends the capture. */
export function capture(client: ComObject, side: 'output' | 'input', onBlock: (pcm: Float32Array) => void): () => void {
  // Process loopback runs only with an event. Waiting for it would take a thread for each capture, so a timer reads.
  const event = createEvent(null, 0, 0, null)
  const cleanUps = [() => closeHandle(event), () => release(client)]
  const end = () => {
    for (const cleanUp of cleanUps.splice(0).reverse()) cleanUp()
  }

  function read(reader: ComObject) {
    try {
      while (numberFrom((out) => getNextPacketSize(reader, out)) > 0) onBlock(readPacket(reader))
    } catch (error) {
      console.warn('[audiocap] a capture ended:', String(error))
      end()
    }
  }

  try {
    const flags = STREAM.signalled + STREAM.converted + (side === 'output' ? STREAM.loopback : 0)
    initialize(client, SHARED, flags, BUFFER_DURATION, 0, waveFormat(), null)
    setEventHandle(client, event)
    const reader = objectFrom((out) => getService(client, CAPTURE_CLIENT, out))
    cleanUps.push(() => release(reader))
    start(client)
    const timer = setInterval(read, READ_EVERY_MS, reader)
    cleanUps.push(() => clearInterval(timer))
    return end
  } catch (error) {
    end()
    throw error
  }
}
