// Runs in Windows Node, and offers one role's functions to a test over a loopback socket.
import { existsSync } from 'node:fs'
import { connect } from 'node:net'
import { createInterface } from 'node:readline'
import koffi from 'koffi'
import { activateAudioClient } from '../audiocap/activation.ts'
import { capture } from '../audiocap/capture.ts'
import { createInstance, joinCom, method, objectFrom } from '../audiocap/com.ts'
import * as audiocap from '../audiocap/index.ts'
import { DEVICE_ENUMERATOR } from '../audiocap/sessions.ts'
import { dll } from '../dll.ts'
import * as inputcap from '../inputcap/index.ts'
import { targetWindows } from './target-window.ts'

const INPUTS = 1
const swapMouseButtons = dll('user32.dll')('int SwapMouseButton(int swapped)')
const getDefaultAudioEndpoint = method('GetDefaultAudioEndpoint', 4, ['int', 'int', 'void *'])
const getId = method('GetId', 5, ['void *'])

const [role, port] = process.argv.slice(2)
const socket = connect({ host: '127.0.0.1', port: Number(port), noDelay: true })
const send = (value: object) => socket.write(`${JSON.stringify(value)}\n`)
const tell = (line: string) => send({ line })

function microphonePath(): string {
  joinCom()
  const devices = objectFrom((out) => createInstance(DEVICE_ENUMERATOR.classId, DEVICE_ENUMERATOR.iid, out))
  const device = objectFrom((out) => getDefaultAudioEndpoint(devices, INPUTS, 0, out))
  const id = new BigUint64Array(1)
  getId(device, id)
  return `\\\\?\\SWD#MMDEVAPI#${koffi.decode(id, 'str16')}#{2eef81be-33fa-4800-9670-1cd474972c3f}`
}

/** Settles with that many samples. Wine has no process loopback, so they come from an ordinary device. */
async function record(count: number): Promise<number[]> {
  const client = await activateAudioClient(microphonePath(), null)
  const samples: number[] = []
  let end = () => {}
  await new Promise<void>((enough) => {
    end = capture(client, 'input', (pcm) => {
      if (!(pcm instanceof Float32Array)) throw new Error('a block must be a Float32Array')
      if (samples.push(...pcm) >= count) enough()
    })
  })
  end()
  return samples.slice(0, count)
}

const ROLES: Record<string, () => Record<string, (...args: never[]) => unknown>> = {
  windows: () => targetWindows(tell),
  audio: () => ({ ...audiocap, record }),
  input: () => ({
    ...inputcap,
    startKeyHook: () =>
      inputcap.startKeyHook((vk, down, synthetic) =>
        tell(`${vk} ${down ? 'down' : 'up'} ${synthetic ? 'injected' : 'physical'}`),
      ),
    // Wine tells only the process that swaps them.
    swapMouseButtons: (swapped: boolean) => swapMouseButtons(Number(swapped)),
    blockUntil(file: string) {
      tell('blocked')
      while (!existsSync(file)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
    },
  }),
}
const offered = ROLES[String(role)]?.()

createInterface(socket)
  .on('line', async (text) => {
    const [name, args]: [string, never[]] = JSON.parse(text)
    try {
      send({ answer: name === 'pid' ? process.pid : await offered?.[name]?.(...args) })
    } catch (error) {
      send({ error: String(error) })
    }
  })
  .on('close', () => process.exit(0))
