/*
 * Pins the numbers and choices that the mesh's pure helpers return: bitrates, SDP edits, codec
 * order, slot plans and digests of statistics. Plain values go in and results are compared, so no
 * connection, clock or stub is needed. Most tables sit on the edges of a rule, so moving a
 * threshold by one step shows up here.
 */
import { expect, test } from 'vitest'
import { enableOpusStereo, orderVideoCodecsPreferringH264 } from './codecs.ts'
import { computeVideoEncoding } from './encoding.ts'
import { planSlotBinds } from './slots.ts'
import { parseStatsReport, rateQuality } from './stats.ts'

// Rate times member count gives 4, 4, 3 and 10 Mb/s in the first four rows. The last row has no
// members yet and must still get a finite rate.
test.each([
  [1080, 30, 2, 2_000_000],
  [1080, 15, 1, 4_000_000],
  [720, 30, 5, 600_000],
  [1440, 60, 2, 5_000_000],
  [2161, 30, 0, 10_000_000],
])('a screen of %i pixels at %i fps to %i members gets %i b/s', (h, fps, peerCount, maxBitrate) => {
  expect(computeVideoEncoding({ isScreen: true, screenDims: { h, fps }, peerCount })).toEqual({
    maxBitrate,
    scaleResolutionDownBy: 1,
    degradationPreference: 'maintain-resolution',
  })
})

test.each([
  [{ peerCount: 3 }, undefined],
  [{ peerCount: 3, screenDims: { h: 1080, fps: 30 } }, 600_000],
  [{ peerCount: 6, cameraCeilingBps: 1_000_000 }, 200_000],
  [{ peerCount: 4, cameraCeilingBps: 100_000 }, 100_000],
])('the camera with %j gets %s b/s', (situation, maxBitrate) => {
  // `toEqual` treats an undefined property like an absent one, so the row without a ceiling passes
  // whether or not the key is set.
  expect(computeVideoEncoding({ isScreen: false, ...situation })).toEqual({ maxBitrate, scaleResolutionDownBy: 2 })
})

test('only Opus is made stereo, and a parameter that is there keeps its place', () => {
  // Payload type 11 is a prefix of 111 and its line must come back unchanged; the upper-case codec
  // name must still match.
  const sdp = (opus: string) => `a=rtpmap:111 OPUS/48000/2\r\na=fmtp:111 ${opus}\r\na=fmtp:11 stereo=0\r\n`
  expect(enableOpusStereo(sdp('sprop-stereo=0; stereo=0;minptime=10'))).toBe(
    sdp('sprop-stereo=1; stereo=1;minptime=10;maxaveragebitrate=128000'),
  )
})

test('H264 goes first, and without it the order is left alone', () => {
  const codecs = (...names: string[]) => names.map((name) => ({ mimeType: `video/${name}`, clockRate: 90_000 }))
  // Matching ignores case, and within both groups the codecs keep their relative order.
  expect(orderVideoCodecsPreferringH264(codecs('VP8', 'h264', 'rtx', 'H264'))).toEqual(
    codecs('h264', 'H264', 'VP8', 'rtx'),
  )
  expect(orderVideoCodecsPreferringH264(codecs('VP8'))).toBeNull()
})

// A first offer binds at any protocol level, a later one from level 5 on. Three audio lines don't
// fit the layout of two per kind, so nothing is bound, not even video.
test.each([
  [{ isFirstOffer: true }, ['mic', 'screen']],
  [{ isFirstOffer: false, protocol: 4 }, []],
  [{ isFirstOffer: false, protocol: 5 }, ['mic', 'screen']],
  [{ isFirstOffer: true, audioMids: ['0', '3', '4'] }, []],
])('an offer with %j binds %j', (offer, slots) => {
  const plan = planSlotBinds({
    audioMids: ['0'],
    videoMids: ['1', '2'],
    // The camera is taken and there is one audio line, so of the four slots just the microphone
    // and the screen are left to plan.
    isBound: (slot) => slot === 'camera',
    ...offer,
  })
  expect(plan.map(({ slot }) => slot)).toEqual(slots)
})

test('a report is digested from the pair in use and every inbound stream', () => {
  // The failed pair stands last, so its round trip of 1 s would win if pairs weren't filtered by
  // state. 0.0424 s becomes 42 ms, and the video stream without `packetsLost` adds nothing to the
  // sum.
  const sample = parseStatsReport([
    { type: 'candidate-pair', nominated: true, state: 'succeeded', currentRoundTripTime: 0.0424 },
    { type: 'candidate-pair', nominated: true, state: 'failed', currentRoundTripTime: 1 },
    { type: 'inbound-rtp', kind: 'video', bytesReceived: 5, codecId: 'v' },
    { type: 'inbound-rtp', kind: 'audio', bytesReceived: 7, packetsLost: 1, codecId: 'a' },
    { type: 'codec', id: 'v', mimeType: 'Video/VP8' },
  ])
  expect(sample).toMatchObject({
    rtt: 42,
    bytesReceived: 12,
    packetsLost: 1,
    inboundVideoCodec: 'VP8',
    outboundVideoCodec: null,
  })
})

// Limits are exclusive: 150 ms is no longer good and 300 ms no longer ok. One missing value counts
// as 0, two missing values give "ok".
test.each([
  [null, null, 'ok'],
  [149, 1.9, 'good'],
  [150, 0, 'ok'],
  [300, 0, 'poor'],
  [null, 5, 'poor'],
])('%s ms with %s percent lost is %s', (rtt, lossPct, rating) => {
  expect(rateQuality(rtt, lossPct)).toBe(rating)
})
