/*
 * Table tests for the small rules that turn odd values into ones fit to show or keep: labels, file
 * names, MIME types, video looks and incoming frames. The first tests call the helpers directly;
 * the frame tests go through `parseFrame`, so they prove that the parser applies such rules as
 * well. The tests share no changing state.
 */
import { expect, test } from 'vitest'
import { parseFrame } from '../frames/index.ts'
import { normalizeFileMime, videoLook } from './attachments.ts'
import { safeFileName } from './file-names.ts'
import { formatBytes, formatVideoDuration } from './labels.ts'

test('sizes and durations', () => {
  const sizes = [Number.NaN, -1, 1023, 1024, 1536, 100 * 1024, 4 * 2 ** 30]
  expect(sizes.map(formatBytes)).toEqual(['0 B', '0 B', '1023 B', '1 KB', '1.5 KB', '100 KB', '4 GB'])
  expect([0, 400, 59_499, 3_725_000].map(formatVideoDuration)).toEqual([undefined, '0:00', '0:59', '1:02:05'])
})

// '.jpeg' takes 5 of the 128 characters and leaves 123; '.sixsix' has six letters, one too many
// for an extension, and is cut like the rest. With emoji of two units each, 63 after the 'a' make
// 127, and a 64th would be split.
test.each([
  ['../x', '.._x'],
  [' .. ', 'file'],
  [undefined, 'file'],
  ['photo\u202egpj.exe', 'photogpj.exe'],
  ['a\u200bb\u200dc\n', 'ab\u200dc'],
  [`${'a'.repeat(195)}.jpeg`, `${'a'.repeat(123)}.jpeg`],
  [`${'a'.repeat(195)}.sixsix`, 'a'.repeat(128)],
  [`a${'😀'.repeat(99)}`, `a${'😀'.repeat(63)}`],
])('the file name %j is shown as %j', (name, safe) => {
  expect(safeFileName(name)).toBe(safe)
})

test('an unusable type becomes the default', () => {
  expect(normalizeFileMime('Text/Plain; charset=utf-8')).toBe('text/plain')
  for (const mime of [undefined, 'text', 'a/b\r\nX: y', `a/${'b'.repeat(99)}`]) {
    expect(normalizeFileMime(mime)).toBe('application/octet-stream')
  }
})

test.each([
  [{ w: 1920, blurhash: '' }, {}],
  [{ w: 70_000, h: 9, durationMs: 12.6, blurhash: 'x'.repeat(41) }, { durationMs: 13 }],
  [
    { w: 4.4, h: 3, durationMs: Number.NaN, blurhash: 'x' },
    { w: 4, h: 3, blurhash: 'x' },
  ],
])('of the look %j there stays %j', (look, kept) => {
  // `toStrictEqual` also fails on a key left as undefined, so a dropped field must be absent.
  expect(videoLook(look)).toStrictEqual(kept)
})

const read = (frame: object) => parseFrame(JSON.stringify(frame))

// Both cases hold a sound item 'a', so a parser that merely dropped the bad part would fail here.
test.each([
  ['an id that is a path', { items: [{ mediaId: 'a' }, { mediaId: '../b' }] }],
  ['a broken epoch', { items: [{ mediaId: 'a' }], epoch: { channelId: 'c' } }],
])('a grant with %s is ignored whole', (_, fields) => {
  expect(read({ type: 'media-upload-grant', ...fields })).toBeNull()
})

test("a newer server's words, and a friend's file name, are made harmless", () => {
  expect(read({ type: 'media-unavailable', mediaId: 'm', reason: 'new' })).toMatchObject({ reason: 'retry' })
  expect(read({ type: 'media-upload-refused' })).toMatchObject({ reason: 'denied' })
  const offer = { type: 'file-offer-in', transferId: 't', fromUserId: 'ada', size: 1, mode: 'p2p' }
  expect(read({ ...offer, name: 'a\u202egpj.exe' })).toMatchObject({ name: 'agpj.exe' })
  const attachments = [{ mediaId: 'm', kind: 'hologram', mime: '', bytes: 1, sha256: '' }]
  expect(read({ type: 'dm', message: { id: '1', fromUserId: 'ada', ts: 1, attachments } })).toMatchObject({
    message: { attachments: [{ kind: 'unknown' }] },
  })
})
