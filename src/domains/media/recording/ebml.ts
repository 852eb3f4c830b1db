// Reading and writing the elements of EBML (RFC 8794), of which a WebM file is made.

export class Malformed extends Error {}

export function ensure(rule: unknown, fault: string): asserts rule {
  if (!rule) throw new Malformed(fault)
}

export interface Header {
  id: number
  start: number
  dataStart: number
  /** Null for an element that was written before its size was known. */
  size: number | null
}

export interface Element extends Header {
  end: number
}

const bigEndian = (bytes: Uint8Array, high = 0) => bytes.reduce((value, byte) => value * 256 + byte, high)

/** The first set bit of the first byte gives the length. */
function variableField(bytes: Uint8Array, at: number, maxLength: number): Uint8Array {
  const length = Math.clz32(bytes[at] ?? 0) - 23
  ensure(length <= maxLength && at + length <= bytes.length, 'a field is too long or cut off')
  return bytes.subarray(at, at + length)
}

/** The value is null when all of its bits are set. */
export function readSize(bytes: Uint8Array, at: number): { value: number | null; end: number } {
  const field = variableField(bytes, at, 8)
  const mask = 0xff >> field.length
  const high = (field[0] ?? 0) & mask
  const rest = field.subarray(1)
  const end = at + field.length
  if (high === mask && rest.every((byte) => byte === 0xff)) return { value: null, end }
  const value = bigEndian(rest, high)
  ensure(Number.isSafeInteger(value), 'a size is too large')
  return { value, end }
}

export function readHeader(bytes: Uint8Array, start: number): Header {
  const id = variableField(bytes, start, 4)
  const { value, end } = readSize(bytes, start + id.length)
  return { id: bigEndian(id), start, dataStart: end, size: value }
}

export function within(header: Header, limit: number): Element {
  ensure(header.size !== null && header.dataStart + header.size <= limit, 'an element has no end inside its parent')
  return { ...header, end: header.dataStart + header.size }
}

export function childrenOf(bytes: Uint8Array, { dataStart, end }: Element): Element[] {
  const children: Element[] = []
  for (let at = dataStart; at < end; at = children.at(-1)?.end ?? end) children.push(within(readHeader(bytes, at), end))
  return children
}

export function readUint(bytes: Uint8Array, { dataStart, end }: Element): number {
  ensure(end - dataStart >= 1 && end - dataStart <= 7, 'a number has a wrong length')
  return bigEndian(bytes.subarray(dataStart, end))
}

/** Stretches of bytes, joined only once when the file is complete. */
export type Pieces = readonly Uint8Array[]

export const lengthOf = (pieces: Pieces): number => pieces.reduce((sum, piece) => sum + piece.length, 0)

export function join(pieces: Pieces): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(lengthOf(pieces))
  let at = 0
  for (const piece of pieces) {
    joined.set(piece, at)
    at += piece.length
  }
  return joined
}

function eightBytes(write: (view: DataView) => void): Uint8Array {
  const bytes = new Uint8Array(8)
  write(new DataView(bytes.buffer))
  return bytes
}

const uint64 = (value: number) => eightBytes((view) => view.setBigUint64(0, BigInt(value)))

/** Sizes and numbers always take eight bytes, so an element's length doesn't depend on its values. */
export function element(id: number, body: Pieces): Pieces {
  const size = uint64(lengthOf(body)).fill(1, 0, 1)
  return [uint64(id).subarray(4 + (Math.clz32(id) >> 3)), size, ...body]
}

export const uintElement = (id: number, value: number): Pieces => element(id, [uint64(value)])
export const floatElement = (id: number, value: number): Pieces =>
  element(id, [eightBytes((view) => view.setFloat64(0, value))])
