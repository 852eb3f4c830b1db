// The recorder writes WebM as a stream, without sizes, length or index. A player needs them to seek.
import { element, ensure, floatElement, join, lengthOf, Malformed, type Pieces, uintElement } from './ebml.ts'
import { type Block, readWebm, type Webm } from './read-webm.ts'
import { ID } from './webm-ids.ts'

const MAX_TAIL_FRAME_MS = 1000
const NS_PER_MS = 1_000_000
const TRACK_TYPE_VIDEO = 1
const TRACK_TYPE_AUDIO = 2

interface FinalWebm {
  bytes: Uint8Array<ArrayBuffer>
  durationMs: number
  cuePoints: number
}

/** `offset` counts from the first cluster. */
type Cue = Block & { offset: number }

function cueTrackOf({ tracks }: Webm): number {
  const ofType = (wanted: number) => tracks.find(({ type }) => type === wanted)
  const track = ofType(TRACK_TYPE_VIDEO) ?? ofType(TRACK_TYPE_AUDIO) ?? tracks[0]
  ensure(track, 'no track')
  return track.number
}

/** In timecode units. The last frame is taken to last as long as the one before it. */
function durationOf({ clusters, timecodeScale }: Webm, cueTrack: number): number {
  const blocks = clusters.flatMap((cluster) => cluster.blocks)
  ensure(blocks.length > 0, 'no block')
  const lastTime = blocks.reduce((latest, { time }) => Math.max(latest, time), 0)
  const [before, last] = blocks.filter(({ track }) => track === cueTrack).slice(-2)
  const gap = before && last ? Math.max(0, last.time - before.time) : 0
  return Math.max(1, lastTime + Math.min(gap, (MAX_TAIL_FRAME_MS * NS_PER_MS) / timecodeScale))
}

function writeClusters({ clusters }: Webm, cueTrack: number): { written: Pieces; cues: Cue[] } {
  const cues: Cue[] = []
  let offset = 0
  const written = clusters.flatMap(({ body, blocks }) => {
    const cluster = element(ID.Cluster, body)
    const first = blocks.find(({ track }) => track === cueTrack)
    if (first?.key) cues.push({ ...first, offset })
    offset += lengthOf(cluster)
    return cluster
  })
  return { written, cues }
}

function writeCues(cues: readonly Cue[], firstClusterAt: number): Pieces {
  const points = cues.flatMap(({ time, track, offset }) => {
    const place = [...uintElement(ID.CueTrack, track), ...uintElement(ID.CueClusterPosition, firstClusterAt + offset)]
    return element(ID.CuePoint, [
      ...uintElement(ID.CueTime, Math.max(0, time)),
      ...element(ID.CueTrackPositions, place),
    ])
  })
  return cues.length > 0 ? element(ID.Cues, points) : []
}

function rewrite(webm: Webm): FinalWebm {
  const { info, tracksElement, timecodeScale } = webm
  ensure(info && tracksElement, 'no info or no tracks')
  ensure(timecodeScale > 0 && Number.isSafeInteger(timecodeScale), 'a wrong timecode scale')
  const cueTrack = cueTrackOf(webm)
  const duration = durationOf(webm, cueTrack)
  const { written, cues } = writeClusters(webm, cueTrack)

  const front = [...element(ID.Info, [...info, ...floatElement(ID.Duration, duration)]), tracksElement, ...webm.others]
  // The cues stand before the clusters that they point at. Their length doesn't depend on the positions in them.
  const firstClusterAt = lengthOf(front) + lengthOf(writeCues(cues, 0))
  const segment = element(ID.Segment, [...front, ...writeCues(cues, firstClusterAt), ...written])
  const durationMs = Math.round((duration * timecodeScale) / NS_PER_MS)
  return { bytes: join([webm.head, ...segment]), durationMs, cuePoints: cues.length }
}

/** The same recording with known sizes, a duration, and a cue for each cluster that begins with a key frame. */
export function finalizeWebm(recorded: Uint8Array): FinalWebm | null {
  try {
    return rewrite(readWebm(recorded))
  } catch (error) {
    if (error instanceof Malformed) return null
    throw error
  }
}
