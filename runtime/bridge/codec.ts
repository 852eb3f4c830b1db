// A value on the wire: JSON in which tagged records stand for what JSON can't say, and behind it the bytes as they are.
// The layout is u32 count, u32 length of each block, the blocks; the JSON is the last block.

const TAG = '$'
const WORD_BYTES = 4

/**
 * The keys are the names that Symbol.toStringTag gives for these views, so the name that kindOf
 * puts in a tag finds its constructor here when untag rebuilds the view.
 */
const VIEWS = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
} satisfies Record<string, new (buffer: ArrayBuffer) => ArrayBufferView>

type Packed = null | boolean | number | string | Packed[] | { [key: string]: Packed } | { [TAG]: Tagged }
/**
 * In a 'bytes' tag the number is an index into the blocks, and null in place of a view's name
 * means a plain ArrayBuffer. Maps travel as pairs because their keys needn't be strings.
 */
type Tagged =
  | ['undefined']
  | ['number' | 'bigint', string]
  | ['date', Packed]
  | ['bytes', number, keyof typeof VIEWS | null]
  | ['map' | 'object', [Packed, Packed][]]
  | ['set', Packed[]]
  | ['error', string, string]

const tagged = (...tag: Tagged): Packed => ({ [TAG]: tag })
const mapValues = <From, To>(record: Record<string, From>, change: (value: From) => To) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]))

/** A Buffer crosses as the Uint8Array that it is. */
const kindOf = (view: ArrayBufferView) => Reflect.get(view, Symbol.toStringTag) as keyof typeof VIEWS

// A walk of our own, because JSON.stringify would call a Buffer's toJSON before any replacer.
function packer(blocks: Uint8Array[]) {
  // push returns the new length, so one less is the index of the block just added.
  const block = (bytes: Uint8Array) => blocks.push(bytes) - 1
  const pairs = (entries: Iterable<[unknown, unknown]>) =>
    [...entries].map(([key, value]): [Packed, Packed] => [pack(key), pack(value)])

  // The special types must be recognised before the last line, where a Map or a Date would be
  // spread into an empty record. What gets that far keeps its own enumerable properties and loses
  // its prototype.
  function packObject(value: object): Packed {
    if (Array.isArray(value)) return value.map(pack)
    if (value instanceof ArrayBuffer) return tagged('bytes', block(new Uint8Array(value)), null)
    if (ArrayBuffer.isView(value)) {
      return tagged('bytes', block(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)), kindOf(value))
    }
    // An invalid date has NaN for its time, which pack puts in a 'number' tag, so it arrives as an
    // invalid date again.
    if (value instanceof Date) return tagged('date', pack(value.getTime()))
    if (value instanceof Map) return tagged('map', pairs(value))
    if (value instanceof Set) return tagged('set', [...value].map(pack))
    if (value instanceof Error) return tagged('error', value.name, value.message)
    if (value instanceof Promise) throw new Error('An object could not be cloned.')
    // A record with a '$' key would be read back as a tag, so its entries are wrapped: { $: 1 }
    // travels as { $: ['object', [['$', 1]]] }.
    return TAG in value ? tagged('object', pairs(Object.entries(value))) : mapValues({ ...value }, pack)
  }

  function pack(value: unknown): Packed {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
    if (value === undefined) return tagged('undefined')
    if (typeof value === 'number') return Number.isFinite(value) ? value : tagged('number', String(value))
    if (typeof value === 'bigint') return tagged('bigint', String(value))
    if (typeof value === 'object') return packObject(value)
    throw new Error('An object could not be cloned.')
  }
  return pack
}

function unpacker(blocks: Uint8Array[]) {
  const pairs = (entries: [Packed, Packed][]) => entries.map(([key, value]) => [unpack(key), unpack(value)] as const)

  function untag(tag: Tagged): unknown {
    switch (tag[0]) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(tag[1])
      case 'bigint':
        return BigInt(tag[1])
      case 'date':
        return new Date(Number(unpack(tag[1])))
      case 'bytes': {
        // A copy, so that it is aligned and shows nothing of its neighbours.
        const { buffer } = new Uint8Array(blocks[tag[1]] ?? [])
        return tag[2] ? Reflect.construct(VIEWS[tag[2]], [buffer]) : buffer
      }
      case 'map':
        return new Map(pairs(tag[1]))
      case 'object':
        return Object.fromEntries(pairs(tag[1]))
      case 'set':
        return new Set(tag[1].map(unpack))
      case 'error':
        return Object.assign(new Error(tag[2]), { name: tag[1] })
    }
  }

  function unpack(value: Packed): unknown {
    if (value === null || typeof value !== 'object') return value
    if (Array.isArray(value)) return value.map(unpack)
    return TAG in value ? untag(value[TAG] as Tagged) : mapValues(value, unpack)
  }
  return unpack
}

export function encode(value: unknown): Uint8Array<ArrayBuffer> {
  const blocks: Uint8Array[] = []
  // Packing fills blocks as it walks the value, so the JSON is appended afterwards and the indices
  // in its tags stay right. JSON.stringify escapes a lone surrogate, which TextEncoder would
  // otherwise replace.
  const text = JSON.stringify(packer(blocks)(value))
  blocks.push(new TextEncoder().encode(text))

  // For [Uint8Array.of(1)] there is a block of 1 byte and 32 bytes of JSON, so the head holds 2,
  // 1, 32 and the wire takes 12 + 1 + 32 = 45 bytes.
  const head = Uint32Array.from([blocks.length, ...blocks.map((block) => block.length)])
  const wire = new Uint8Array(blocks.reduce((sum, block) => sum + block.length, head.byteLength))
  let at = 0
  for (const block of [new Uint8Array(head.buffer), ...blocks]) {
    wire.set(block, at)
    at += block.length
  }
  return wire
}

export function decode<Value>(wire: Uint8Array): Value {
  // The wire may be a Buffer that starts anywhere in its memory. A DataView takes any offset,
  // where a Uint32Array would need a multiple of four.
  const head = new DataView(wire.buffer, wire.byteOffset)
  const word = (index: number) => head.getUint32(index * WORD_BYTES, true)
  // The blocks begin behind the count and the lengths: with two blocks, at (1 + 2) * 4 = 12.
  let at = (1 + word(0)) * WORD_BYTES
  const blocks = Array.from({ length: word(0) }, (_, index) => {
    const from = at
    at += word(1 + index)
    return wire.subarray(from, at)
  })
  return unpacker(blocks)(JSON.parse(new TextDecoder().decode(blocks.at(-1)))) as Value
}
