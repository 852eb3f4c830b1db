/*
 * Turns WebRTC statistics into one flat sample per member and rates a connection from its delay
 * and loss. `sampleStats` reads the whole connection, lets `parseStatsReport` digest it, and then
 * lays the camera slot's own figures over the video fields. Failed or unavailable reports become
 * an empty sample or null, so polling goes on while a connection starts or closes. Nothing is kept
 * between calls.
 */
import { type MeshPeerState, type MeshState, transceiverOf } from './peer.ts'

/**
 * Null means that the report held no usable value. The packet and byte counts are running totals
 * that start at 0, so a rate needs the difference of two samples.
 */
export interface PeerStatsSample {
  rtt: number | null
  packetsLost: number
  packetsReceived: number
  bytesReceived: number
  targetBitrate: number | null
  qualityLimitationReason: string | null
  availableOutgoingBitrate: number | null
  inboundVideoCodec: string | null
  powerEfficientDecoder: boolean | null
  outboundVideoCodec: string | null
  powerEfficientEncoder: boolean | null
}

export type QualityRating = 'good' | 'ok' | 'poor'

type Entry = Record<string, unknown>
/**
 * The least that parsing needs: the browser's report fits, and so does a plain array.
 */
type Report = { values(): Iterable<Entry> }

const GOOD_RTT_MS = 150
const OK_RTT_MS = 300
const GOOD_LOSS_PCT = 2
const OK_LOSS_PCT = 5

const isNumber = (value: unknown) => typeof value === 'number'
const isText = (value: unknown) => typeof value === 'string'
const isFlag = (value: unknown) => typeof value === 'boolean'

const entriesOf = (report: Report, type: string) => [...report.values()].filter((entry) => entry.type === type)
const videoEntriesOf = (report: Report, type: string) => entriesOf(report, type).filter(({ kind }) => kind === 'video')

/**
 * Takes the last entry whose field has the right type, so a later entry that lacks the field
 * doesn't hide an earlier value.
 */
const lastOf = <Value>(entries: Entry[], field: string, is: (value: unknown) => value is Value): Value | null =>
  entries.map((entry) => entry[field]).findLast(is) ?? null

function codecName(report: Report, streams: Entry[]): string | null {
  const codecId = lastOf(streams, 'codecId', isText)
  // Without a codec id this compares with null, no entry matches, and the name is null.
  const codecs = entriesOf(report, 'codec').filter(({ id }) => id === codecId)
  return lastOf(codecs, 'mimeType', isText)?.replace(/^video\//i, '') ?? null
}

function parseOutboundVideoStats(report: Report) {
  const streams = videoEntriesOf(report, 'outbound-rtp')
  return {
    targetBitrate: lastOf(streams, 'targetBitrate', isNumber),
    qualityLimitationReason: lastOf(streams, 'qualityLimitationReason', isText),
    outboundVideoCodec: codecName(report, streams),
    powerEfficientEncoder: lastOf(streams, 'powerEfficientEncoder', isFlag),
  }
}

function parseInboundVideoStats(report: Report) {
  const streams = videoEntriesOf(report, 'inbound-rtp')
  return {
    inboundVideoCodec: codecName(report, streams),
    powerEfficientDecoder: lastOf(streams, 'powerEfficientDecoder', isFlag),
  }
}

export function parseStatsReport(report: Report): PeerStatsSample {
  // A report also lists pairs that were tried and given up; their round trip says nothing about
  // the path in use.
  const pairs = entriesOf(report, 'candidate-pair').filter(({ nominated, state }) => nominated && state === 'succeeded')
  const rttSec = lastOf(pairs, 'currentRoundTripTime', isNumber)
  const inbound = entriesOf(report, 'inbound-rtp')
  // Adds up audio and video streams alike and skips those without the field.
  const sum = (field: string) =>
    inbound
      .map((entry) => entry[field])
      .filter(isNumber)
      .reduce((total, count) => total + count, 0)
  return {
    rtt: rttSec === null ? null : Math.round(rttSec * 1000),
    availableOutgoingBitrate: lastOf(pairs, 'availableOutgoingBitrate', isNumber),
    packetsLost: sum('packetsLost'),
    packetsReceived: sum('packetsReceived'),
    bytesReceived: sum('bytesReceived'),
    ...parseOutboundVideoStats(report),
    ...parseInboundVideoStats(report),
  }
}

/**
 * Parsing an empty report keeps the shape in step with `parseStatsReport`: counts are 0, all else
 * is null.
 */
export const emptyStatsSample = () => parseStatsReport([])

async function cameraSlotStats(peer: MeshPeerState) {
  const camera = transceiverOf(peer, peer.senders.camera)
  if (!camera) return null
  // Asking the sender and the receiver limits each report to this slot, so a shared screen doesn't
  // mix into the camera's figures.
  const [sent, received] = await Promise.all([camera.sender.getStats(), camera.receiver.getStats()])
  return { ...parseOutboundVideoStats(sent), ...parseInboundVideoStats(received) }
}

/** The video fields describe the camera slot. */
export async function sampleStats(peer: MeshPeerState): Promise<PeerStatsSample> {
  const report = peer.pc.connectionState === 'connected' && (await peer.pc.getStats().catch(() => null))
  if (!report) return emptyStatsSample()
  // Order matters: the camera's fields overwrite those of the whole connection, nulls included. If
  // there is no camera slot or its query fails, spreading null leaves the first values standing.
  return { ...parseStatsReport(report), ...(await cameraSlotStats(peer).catch(() => null)) }
}

/** How many frames the camera has delivered so far; null when no connection can tell. */
export async function cameraSourceFrames({ tracks, peers }: MeshState): Promise<number | null> {
  if (!tracks.camera) return null
  for (const { pc, senders } of peers.values()) {
    // The camera slot can carry the screen instead, for a member that takes one video. Its frames
    // would be the wrong source's, hence the comparison of tracks.
    if (senders.camera?.track !== tracks.camera || pc.connectionState !== 'connected') continue
    const report = await senders.camera.getStats().catch(() => [])
    const frames = lastOf(videoEntriesOf(report, 'media-source'), 'frames', isNumber)
    // Zero is an answer too: the camera has delivered nothing yet. Only a missing value moves on
    // to the next member.
    if (frames !== null) return frames
  }
  return null
}

export function rateQuality(rtt: number | null, lossPct: number | null): QualityRating {
  if (rtt === null && lossPct === null) return 'ok'
  // A missing value counts as 0, so the known one decides. Both must be under their limits: 120 ms
  // with 2 percent lost is "ok", because 2 is not under 2.
  const isUnder = (rttMs: number, pct: number) => (rtt ?? 0) < rttMs && (lossPct ?? 0) < pct
  if (isUnder(GOOD_RTT_MS, GOOD_LOSS_PCT)) return 'good'
  return isUnder(OK_RTT_MS, OK_LOSS_PCT) ? 'ok' : 'poor'
}
