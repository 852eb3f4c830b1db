import { types } from 'node:util'

/** The bytes that the page sent, as a whole buffer or as a view of one. */
export function chunkOf(value: unknown): Uint8Array {
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  if (types.isArrayBuffer(value)) return new Uint8Array(value)
  throw new Error('expected binary chunk')
}
