// The utility process of the key hook. Keys that aren't watched never leave it. The hook ends with the process.
import koffi from 'koffi'
import type { HookReport } from './key-hook.ts'
import { MESSAGE_BYTES, moduleHandle, nextHook, peekMessage, setHook, waitForMessage } from './win32.ts'

const LOW_LEVEL_KEYBOARD = 13
const FLAG = { injected: 0x10, released: 0x80 }
const ANY_MESSAGE = 0x04ff
const ALSO_IF_ALREADY_SEEN = 4
const REMOVE = 1
/** A key ends the wait at once; only a new list of keys waits this long. */
const WAIT_MS = 100

const report = (message: HookReport) => process.parentPort.postMessage(message)
const message = Buffer.alloc(MESSAGE_BYTES)
let watched: readonly number[] = []

function onKey(code: number, kind: number, event: bigint): number {
  if (code === 0) {
    const [vk, , flags] = koffi.decode(event, 'uint32', 3)
    if (watched.includes(vk)) report([vk, (flags & FLAG.released) === 0, (flags & FLAG.injected) !== 0])
  }
  return nextHook(0, code, kind, event)
}

/** The system calls the hook from inside `peekMessage`. */
function pump() {
  waitForMessage(0, null, WAIT_MS, ANY_MESSAGE, ALSO_IF_ALREADY_SEEN)
  while (peekMessage(message, 0, 0, 0, REMOVE));
  setImmediate(pump)
}

function install() {
  const callback = koffi.register(onKey, koffi.pointer(koffi.proto('intptr', ['int', 'uintptr', 'void *'])))
  if (!setHook(LOW_LEVEL_KEYBOARD, callback, moduleHandle(null), 0)) process.exit(1)
  report('live')
  setImmediate(pump)
}

process.parentPort.on('message', ({ data }) => {
  watched = data
})
process.parentPort.once('message', install)
