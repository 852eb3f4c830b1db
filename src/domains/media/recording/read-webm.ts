import { childrenOf, type Element, ensure, type Header, readHeader, readSize, readUint, within } from './ebml.ts'
import { ID } from './webm-ids.ts'

const DEFAULT_TIMECODE_SCALE = 1_000_000
const KEY_FRAME_FLAG = 0x80

/** Padding, and what describes the old layout and would be wrong in the new one. */
const STALE = new Set([ID.Void, ID.Crc32, ID.SeekHead, ID.Cues, ID.Duration, ID.Position, ID.PrevSize])
/** Any other element ends a cluster of unknown size. */
const IN_CLUSTER = new Set([
  ID.Timecode,
  ID.SimpleBlock,
  ID.BlockGroup,
  ID.Position,
  ID.PrevSize,
  ID.SilentTracks,
  ID.Void,
  ID.Crc32,
])

export interface Block {
  track: number
  /** In units of the timecode scale. */
  time: number
  key: boolean
}

interface Cluster {
  body: Uint8Array[]
  blocks: Block[]
}

/** The parts of a file that are worth keeping, as stretches of its bytes. */
export interface Webm {
  head: Uint8Array
  /** The children of Info. */
  info?: Uint8Array[]
  /** Nanoseconds per unit. */
  timecodeScale: number
  tracksElement?: Uint8Array
  tracks: { number: number; type: number }[]
  others: Uint8Array[]
  clusters: Cluster[]
}

const kept = (bytes: Uint8Array, elements: readonly Element[]) =>
  elements.filter(({ id }) => !STALE.has(id)).map(({ start, end }) => bytes.subarray(start, end))

function uintAmong(bytes: Uint8Array, elements: readonly Element[], wanted: number): number | undefined {
  const found = elements.findLast(({ id }) => id === wanted)
  return found && readUint(bytes, found)
}

function readBlock(bytes: Uint8Array, block: Element, timecode: number): Block {
  const { value: track, end } = readSize(bytes, block.dataStart)
  ensure(track !== null && end + 3 <= block.end, 'a block has no header')
  const header = new DataView(bytes.buffer, bytes.byteOffset + end, 3)
  return { track, time: timecode + header.getInt16(0), key: (header.getUint8(2) & KEY_FRAME_FLAG) !== 0 }
}

function readBlockGroup(bytes: Uint8Array, group: Element, timecode: number): Block[] {
  const children = childrenOf(bytes, group)
  const block = children.findLast(({ id }) => id === ID.Block)
  return block
    ? [{ ...readBlock(bytes, block, timecode), key: !children.some(({ id }) => id === ID.ReferenceBlock) }]
    : []
}

function childrenOfCluster(bytes: Uint8Array, cluster: Header, limit: number): Element[] {
  if (cluster.size !== null) return childrenOf(bytes, within(cluster, limit))
  const children: Element[] = []
  for (let at = cluster.dataStart; at < limit; at = children.at(-1)?.end ?? limit) {
    const header = readHeader(bytes, at)
    if (!IN_CLUSTER.has(header.id)) break
    children.push(within(header, limit))
  }
  return children
}

function readCluster(bytes: Uint8Array, children: readonly Element[]): Cluster {
  const blocks: Block[] = []
  let timecode: number | undefined
  for (const child of children) {
    if (child.id === ID.Timecode) timecode = readUint(bytes, child)
    if (child.id !== ID.SimpleBlock && child.id !== ID.BlockGroup) continue
    ensure(timecode !== undefined, 'a block stands before its timecode')
    if (child.id === ID.SimpleBlock) blocks.push(readBlock(bytes, child, timecode))
    else blocks.push(...readBlockGroup(bytes, child, timecode))
  }
  ensure(timecode !== undefined, 'a cluster has no timecode')
  return { body: kept(bytes, children), blocks }
}

const readTracks = (bytes: Uint8Array, tracks: Element) =>
  childrenOf(bytes, tracks)
    .filter(({ id }) => id === ID.TrackEntry)
    .map((entry) => childrenOf(bytes, entry))
    .map((fields) => ({
      number: uintAmong(bytes, fields, ID.TrackNumber) ?? 0,
      type: uintAmong(bytes, fields, ID.TrackType) ?? 0,
    }))
    .filter(({ number }) => number > 0)

/** Adds one child of the segment to `webm`, and returns where the next one starts. */
function readChild(bytes: Uint8Array, header: Header, limit: number, webm: Webm): number {
  if (header.id === ID.Cluster) {
    const children = childrenOfCluster(bytes, header, limit)
    webm.clusters.push(readCluster(bytes, children))
    return children.at(-1)?.end ?? limit
  }
  const child = within(header, limit)
  if (child.id === ID.Info) {
    const fields = childrenOf(bytes, child)
    webm.info = kept(bytes, fields)
    webm.timecodeScale = uintAmong(bytes, fields, ID.TimecodeScale) ?? webm.timecodeScale
  } else if (child.id === ID.Tracks) {
    webm.tracksElement = bytes.subarray(child.start, child.end)
    webm.tracks.push(...readTracks(bytes, child))
  } else webm.others.push(...kept(bytes, [child]))
  return child.end
}

/** Reads the headers of elements and blocks, never their sound or pictures. Throws `Malformed`. */
export function readWebm(bytes: Uint8Array): Webm {
  const ebml = within(readHeader(bytes, 0), bytes.length)
  const segment = readHeader(bytes, ebml.end)
  ensure(ebml.id === ID.EBML && segment.id === ID.Segment, 'not a WebM file')
  const limit = Math.min(bytes.length, segment.dataStart + (segment.size ?? bytes.length))
  const head = bytes.subarray(0, ebml.end)
  const webm: Webm = { head, timecodeScale: DEFAULT_TIMECODE_SCALE, tracks: [], others: [], clusters: [] }
  for (let at = segment.dataStart; at < limit; ) at = readChild(bytes, readHeader(bytes, at), limit, webm)
  return webm
}
