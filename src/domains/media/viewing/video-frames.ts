// The size of a received video note's frames, read before the browser decodes them: a few megabytes can hold frames
// that take gigabytes. Only a file that is laid out as the recorder writes it is read, and has nothing else in it. In
// any other, the browser might find frames that were not looked at here.
import { type Element, ensure, Malformed, readHeader, readSize, within } from '../recording/ebml.ts'
import { ID } from '../recording/webm-ids.ts'

const MAX_ELEMENTS = 20_000 // a minute has some 7,000 frames and stretches of sound

const CODEC = 0x86
const VIDEO = 0xe0
const PIXEL_WIDTH = 0xb0
const PIXEL_HEIGHT = 0xba

/** What an element holds: a value, or the elements with these ids. */
type Content = 'uint' | 'float' | 'data' | { readonly [id: number]: Content }

const HAS_LENGTH = {
  uint: (bytes: number) => bytes >= 1 && bytes <= 8,
  float: (bytes: number) => bytes === 4 || bytes === 8,
  data: () => true,
}

const HEAD: Content = {
  17030: 'uint', // version
  17143: 'uint', // version needed to read it
  17138: 'uint', // longest id
  17139: 'uint', // longest size
  17026: 'data', // "webm"
  17031: 'uint', // version of the type
  17029: 'uint', // version of the type needed to read it
}

const TRACK: Content = {
  [ID.TrackNumber]: 'uint',
  [ID.TrackType]: 'uint',
  [CODEC]: 'data',
  [VIDEO]: {
    [PIXEL_WIDTH]: 'uint',
    [PIXEL_HEIGHT]: 'uint',
    21440: 'uint', // whether blocks may be followed by their transparency; here none is
    21936: { 21937: 'uint', 21945: 'uint', 21946: 'uint', 21947: 'uint' }, // colours
  },
  29637: 'uint', // unique id
  21998: 'uint', // the highest id of a block's additions
  25506: 'data', // the sound codec's settings
  22186: 'uint', // the sound's delay
  22203: 'uint', // how much sound to decode before a seek
  225: { 181: 'float', 159: 'uint', 25188: 'uint' }, // rate, channels and depth of the sound
}

const SEGMENT: Content = {
  [ID.Info]: { [ID.TimecodeScale]: 'uint', [ID.Duration]: 'float', 19840: 'data', 22337: 'data' }, // and its writers
  [ID.Tracks]: { [ID.TrackEntry]: TRACK },
  [ID.Cues]: {
    [ID.CuePoint]: {
      [ID.CueTime]: 'uint',
      [ID.CueTrackPositions]: { [ID.CueTrack]: 'uint', [ID.CueClusterPosition]: 'uint' },
    },
  },
  [ID.Cluster]: {
    [ID.Timecode]: 'uint',
    [ID.SimpleBlock]: 'data',
    [ID.BlockGroup]: { [ID.Block]: 'data', [ID.ReferenceBlock]: 'uint' },
  },
}

interface Node extends Element {
  children: Node[]
}

function readTree(bytes: Uint8Array, root: Element, content: Content): Node {
  let count = 0
  function read(element: Element, held: Content | undefined): Node {
    ensure(held && ++count <= MAX_ELEMENTS, 'an element that the recorder does not write')
    const children: Node[] = []
    if (typeof held === 'object') {
      for (let at = element.dataStart; at < element.end; at = children.at(-1)?.end ?? element.end) {
        const child = within(readHeader(bytes, at), element.end)
        children.push(read(child, held[child.id]))
      }
    } else ensure(HAS_LENGTH[held](element.end - element.dataStart), 'a value of a wrong length')
    return { ...element, children }
  }
  return read(root, content)
}

/** The elements at the end of a path of ids. */
function inside(node: Node, ...[id, ...rest]: number[]): Node[] {
  if (id === undefined) return [node]
  return node.children.filter((child) => child.id === id).flatMap((child) => inside(child, ...rest))
}

function only(node: Node, id: number): Node {
  const [found, ...others] = inside(node, id)
  ensure(found && others.length === 0, 'an element is missing, or there are several')
  return found
}

const numberIn = (bytes: Uint8Array, { dataStart, end }: Element) =>
  bytes.subarray(dataStart, end).reduce((value, byte) => value * 256 + byte, 0)

function codecsOf(bytes: Uint8Array, tracks: readonly Node[]): ReadonlyMap<number, string> {
  const codecs = new Map<number, string>()
  for (const track of tracks) {
    const { dataStart, end } = only(track, CODEC)
    const codec = new TextDecoder().decode(bytes.subarray(dataStart, end))
    ensure(codec === 'V_VP8' || codec === 'A_OPUS', 'another codec')
    codecs.set(numberIn(bytes, only(track, ID.TrackNumber)), codec)
  }
  ensure(codecs.size === tracks.length, 'two tracks with one number')
  return codecs
}

/** A player that seeks would read frames from wherever a cue points. */
function checkCues(bytes: Uint8Array, segment: Node) {
  const clusters = new Set(inside(segment, ID.Cluster).map(({ start }) => start - segment.dataStart))
  for (const cue of inside(segment, ID.Cues, ID.CuePoint, ID.CueTrackPositions, ID.CueClusterPosition))
    ensure(clusters.has(numberIn(bytes, cue)), 'a cue that points at no cluster')
}

/** Of a VP8 frame; 0 for one that only changes the last. */
function pixelsOf(frame: Uint8Array): number {
  const [tag = 0, , , ...start] = frame.subarray(0, 10)
  if (frame.length > 0 && tag & 1) return 0
  const [first, second, third, lowWidth = 0, highWidth = 0, lowHeight = 0, highHeight] = start
  ensure(first === 0x9d && second === 0x01 && third === 0x2a && highHeight !== undefined, 'no start of a frame')
  return (lowWidth + ((highWidth & 0x3f) << 8)) * (lowHeight + ((highHeight & 0x3f) << 8))
}

function framePixels(bytes: Uint8Array, block: Element, codecs: ReadonlyMap<number, string>): number {
  const { value: track, end } = readSize(bytes, block.dataStart)
  const flags = bytes[end + 2] ?? 0
  ensure(end + 3 <= block.end && (flags & 0x06) === 0, 'a block without a header, or with several frames')
  const codec = codecs.get(track ?? 0)
  ensure(codec, 'a block of no track')
  return codec === 'V_VP8' ? pixelsOf(bytes.subarray(end + 3, block.end)) : 0
}

function mostPixels(bytes: Uint8Array, segment: Node): number {
  checkCues(bytes, segment)
  const tracks = only(segment, ID.Tracks).children
  const codecs = codecsOf(bytes, tracks)
  const announced = tracks
    .flatMap((track) => inside(track, VIDEO))
    .map((video) => numberIn(bytes, only(video, PIXEL_WIDTH)) * numberIn(bytes, only(video, PIXEL_HEIGHT)))
  const blocks = [
    ...inside(segment, ID.Cluster, ID.SimpleBlock),
    ...inside(segment, ID.Cluster, ID.BlockGroup, ID.Block),
  ]
  return Math.max(0, ...announced, ...blocks.map((block) => framePixels(bytes, block, codecs)))
}

/** The pixels of the largest frame; null for a file that may not be a recorded note. */
export function largestFrame(bytes: Uint8Array): number | null {
  try {
    const head = within(readHeader(bytes, 0), bytes.length)
    const segment = within(readHeader(bytes, head.end), bytes.length)
    ensure(head.id === ID.EBML && segment.id === ID.Segment && segment.end === bytes.length, 'not one WebM file')
    readTree(bytes, head, HEAD)
    return mostPixels(bytes, readTree(bytes, segment, SEGMENT))
  } catch (error) {
    if (error instanceof Malformed) return null
    throw error
  }
}
