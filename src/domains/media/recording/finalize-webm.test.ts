import { expect, test } from 'vitest'
import { childrenOf, type Element, readHeader, readUint, within } from './ebml.ts'
import { finalizeWebm } from './finalize-webm.ts'
import { ID } from './webm-ids.ts'

const hex = (text: string) => Uint8Array.from(text.match(/\w\w/g) ?? [], (pair) => Number.parseInt(pair, 16))

const HEAD = '1a45dfa3 80  18538067 ff  114d9b74 80'
const INFO = '1549a966 8f  bf84 00000000  2ad7b1 83 0f4240  ec80'
const TRACKS = '1654ae6b 90  ae86 d78101 838102  ae86 d78102 838101' // 1 is sound, 2 is video
/** Of unknown size, at 0 ms: a CRC, a position, sound, and a key frame at 5. */
const FIRST = '1f43b675 ff  bf84 00000000  e78100  a78109  a384 81000080  a384 82000580'
/** At 1000 ms: a frame that refers to another. */
const SECOND = '1f43b675 ff  e78203e8  ab8120  a089 a184 82000000 fb81ff'
/** At 2000 ms: a key frame, and a last frame `gap` later. */
const third = (gap: string) => `1f43b675 90  e78207d0  a384 82000080  a384 82${gap}00`
const TAGS = '1254c367 82 ec80'
const recording = (gap = '0028') => [HEAD, INFO, TRACKS, FIRST, SECOND, third(gap), TAGS].join(' ')

test('a streamed recording gets sizes, a duration, and cues that point at its key-frame clusters', () => {
  const { bytes = new Uint8Array(), durationMs, cuePoints } = finalizeWebm(hex(recording())) ?? {}
  const segment = within(readHeader(bytes, 5), bytes.length)
  const inside = (parent?: Element) => (parent ? childrenOf(bytes, parent) : [])
  const idsIn = (parent?: Element) => inside(parent).map(({ id }) => id)
  const [info, , , cues, first, second, last] = inside(segment)

  expect([durationMs, cuePoints, segment.end]).toEqual([2080, 2, bytes.length])
  expect(idsIn(segment)).toEqual([ID.Info, ID.Tracks, 0x1254c367, ID.Cues, ID.Cluster, ID.Cluster, ID.Cluster])
  expect([idsIn(info), idsIn(first), idsIn(second)]).toEqual([
    [ID.TimecodeScale, ID.Duration],
    [ID.Timecode, ID.SimpleBlock, ID.SimpleBlock],
    [ID.Timecode, ID.BlockGroup],
  ])
  const numberIn = (field?: Element) => field && readUint(bytes, { ...field, dataStart: field.dataStart + 1 })
  const points = inside(cues)
    .map(inside)
    .map(([time, place]) => [time, ...inside(place)].map(numberIn))
  const offsetOf = (cluster?: Element) => (cluster?.start ?? 0) - segment.dataStart
  expect(points).toEqual([
    [5, 2, offsetOf(first)],
    [2000, 2, offsetOf(last)],
  ])
})

test('a long gap before the last frame adds only a second', () => {
  expect(finalizeWebm(hex(recording('0bb8')))?.durationMs).toBe(6000)
})

test.each([
  ['nothing', ''],
  ['no tracks', [HEAD, INFO, FIRST].join(' ')],
  ['no block', [HEAD, INFO, TRACKS, '1f43b675 ff e78100'].join(' ')],
  ['a block before its timecode', [HEAD, INFO, TRACKS, '1f43b675 ff a384 81000080 e78100'].join(' ')],
  ['a cut inside a block', [HEAD, INFO, TRACKS, FIRST].join(' ').slice(0, -2)],
  ['tags of unknown size', [HEAD, INFO, TRACKS, FIRST, '1254c367 ff'].join(' ')],
])('a file with %s is refused', (_, file) => {
  expect(finalizeWebm(hex(file))).toBeNull()
})

test('no damaged byte makes it throw or hang', () => {
  const sound = hex(recording())
  for (const at of sound.keys())
    for (const byte of [0, 1, 0x80, 0xff]) expect(() => finalizeWebm(sound.with(at, byte))).not.toThrow()
})
