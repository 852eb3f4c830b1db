// Just enough of COM. An object is the address of a pointer to its table of methods.
import koffi from 'koffi'
import { dll } from '../dll.ts'

export type ComObject = bigint

const POINTER_BYTES = 8
const MULTITHREADED = 0
export const ANY_CONTEXT = 0x17

const ole = dll('ole32.dll')
const initialize = ole('int CoInitializeEx(void *reserved, uint model)')
const create = ole('int CoCreateInstance(void *classId, void *outer, uint context, void *iid, void *created)')
export const closeHandle = dll('kernel32.dll')('int CloseHandle(intptr handle)')

/** In memory, the first three groups are little-endian. */
export function guid(text: string): Buffer {
  const groups = text.split('-').map((group) => Buffer.from(group, 'hex'))
  return Buffer.concat(groups.map((bytes, index) => (index < 3 ? bytes.reverse() : bytes)))
}

export function check(what: string, result: number): void {
  if (result < 0) throw new Error(`${what} failed with 0x${(result >>> 0).toString(16)}`)
}

/** Declares the method at that place of an interface's table. Calling it throws when it reports a failure. */
export function method(name: string, slot: number, parameters: string[] = []) {
  const prototype = koffi.proto('int', ['void *', ...parameters])
  return (object: ComObject, ...args: unknown[]): void => {
    const address = koffi.decode(koffi.decode(object, 'void *'), slot * POINTER_BYTES, 'void *')
    check(name, koffi.call(address, prototype, object, ...args))
  }
}

export const queryInterface = method('QueryInterface', 0, ['void *', 'void *'])
export const release = method('Release', 2)

/** The object that `call` writes into its out-parameter. The caller releases it. */
export function objectFrom(call: (out: BigUint64Array) => void): ComObject {
  const out = new BigUint64Array(1)
  call(out)
  if (!out[0]) throw new Error('the system returned no object')
  return out[0]
}

export function numberFrom(call: (out: Int32Array) => void): number {
  const out = new Int32Array(1)
  call(out)
  return out[0] ?? 0
}

/** Like `objectFrom`, for the time of `work`. */
export function withObject<Result>(call: (out: BigUint64Array) => void, work: (object: ComObject) => Result): Result {
  const object = objectFrom(call)
  try {
    return work(object)
  } finally {
    release(object)
  }
}

/** A thread that has joined already stays as it is, which serves as well. */
export const joinCom = (): void => void initialize(null, MULTITHREADED)

export const createInstance = (classId: Buffer, iid: Buffer, out: BigUint64Array): void =>
  check('CoCreateInstance', create(classId, null, ANY_CONTEXT, iid, out))
