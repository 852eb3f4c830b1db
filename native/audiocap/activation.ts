import koffi from 'koffi'
import type { CaptureMode } from '../contract.ts'
import { dll } from '../dll.ts'
import {
  type ComObject,
  check,
  guid,
  joinCom,
  method,
  numberFrom,
  objectFrom,
  queryInterface,
  release,
  withObject,
} from './com.ts'

const AUDIO_CLIENT = guid('1CB9AD4C-DBFA-4C32-B178-C2F568A703B2')
/** IUnknown, the completion handler, and IAgileObject: the system refuses a handler that isn't agile. */
const HANDLER_INTERFACES = [
  guid('00000000-0000-0000-C000-000000000046'),
  guid('41D949AB-9862-444A-80F6-C261334DA5EB'),
  guid('94EA2B94-E9CC-49E0-C0FF-EE64CA8F5B90'),
]
const NO_INTERFACE = 0x80004002 | 0

const PROCESS_LOOPBACK = { path: 'VAD\\Process_Loopback', activationType: 1 }
const BLOB_VARIANT = 65

const activateAsync = dll('mmdevapi.dll')(
  'int ActivateAudioInterfaceAsync(str16 path, void *iid, void *parameters, void *handler, void *operation)',
)
const getActivateResult = method('GetActivateResult', 3, ['void *', 'void *'])

/** By the address of each handler that the system may still call. */
const handlers = new Map<ComObject, { references: number; completed(): void }>()

function addReferences(self: ComObject, count: number): number {
  const handler = handlers.get(self)
  if (!handler) return 0
  handler.references += count
  if (handler.references === 0) {
    handlers.delete(self)
    koffi.free(self)
  }
  return handler.references
}

function onQueryInterface(self: ComObject, iid: bigint, out: bigint): number {
  const wanted = Buffer.from(koffi.decode(iid, 'uint8', 16))
  const known = HANDLER_INTERFACES.some((one) => one.equals(wanted))
  koffi.encode(out, 'void *', known ? self : null)
  if (known) addReferences(self, 1)
  return known ? 0 : NO_INTERFACE
}

function onCompleted(self: ComObject): number {
  handlers.get(self)?.completed()
  return 0
}

/** Memory that stays where it is until `koffi.free`. */
function allocate(type: string, values: (number | bigint)[]): bigint {
  const memory = koffi.alloc(type, values.length)
  koffi.encode(memory, type, values, values.length)
  return memory
}

const callback = (pointers: number, run: (...args: bigint[]) => number) =>
  koffi.register(run, koffi.pointer(koffi.proto('int', Array(pointers).fill('void *'))))

const HANDLER_METHODS = allocate('uint64', [
  callback(3, onQueryInterface),
  callback(1, (self) => addReferences(self, 1)),
  callback(1, (self) => addReferences(self, -1)),
  callback(2, onCompleted),
])

/** Never block on this: the system's thread calls the handler through this thread's event loop. */
export async function activateAudioClient(path: string, parameters: bigint | null): Promise<ComObject> {
  joinCom()
  const handler = allocate('uint64', [HANDLER_METHODS])
  // One turn later, the system's thread is no longer waiting inside the handler.
  const completion = new Promise((done) =>
    handlers.set(handler, { references: 1, completed: () => setImmediate(done) }),
  )
  let operation: ComObject | undefined
  try {
    const started = objectFrom((out) =>
      check('Activation', activateAsync(path, AUDIO_CLIENT, parameters, handler, out)),
    )
    operation = started
    await completion
    return withObject(
      (activated) =>
        check(
          'Activation',
          numberFrom((result) => getActivateResult(started, result, activated)),
        ),
      (activated) => objectFrom((client) => queryInterface(activated, AUDIO_CLIENT, client)),
    )
  } finally {
    if (operation) release(operation)
    addReferences(handler, -1)
  }
}

/** Needs Windows 10 build 19041. */
export async function activateProcessLoopback(pid: number, mode: CaptureMode): Promise<ComObject> {
  const fields = [PROCESS_LOOPBACK.activationType, pid, mode]
  const blob = allocate('uint32', fields)
  const variant = allocate('uint64', [BLOB_VARIANT, fields.length * Uint32Array.BYTES_PER_ELEMENT, blob])
  try {
    return await activateAudioClient(PROCESS_LOOPBACK.path, variant)
  } finally {
    koffi.free(variant)
    koffi.free(blob)
  }
}
