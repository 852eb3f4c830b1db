/*
 * Checks the call screen's rules as plain functions, without rendering anything: which tiles
 * exist, which one gets the stage, how they are laid out, what the mini view shows, how frames are
 * paced and what is said about sound. The builders below make participants and candidates with
 * defaults, so that a case names only the fields it is about. Most tiles come from the real
 * `buildTiles`, which ties the arrangement tests to its output.
 */
import { expect, test } from 'vitest'
import { fitWithin } from '../../../shared/fit.ts'
import type { CallParticipant, PeopleSource } from '../../domains/calls/index.ts'
import { FIRST_ARRANGEMENT, focusTileId, gridColumns, pruned } from './arrangement.ts'
import { type Candidate, type PickOptions, pickMiniTile } from './mini/pick.ts'
import { fitCard } from './mini/placement.ts'
import { createFramePacer } from './popout/pump.ts'
import { formatCountdown, groupCallWaitingLine } from './stage/notice-texts.ts'
import { audibilityFault, gainOf, silencedReason } from './tile/audibility.ts'
import { buildTiles, screenTileId } from './tiles.ts'

const STRANGERS: PeopleSource = { self: null, friends: [], groups: {}, communityRosters: {} }
const OWN = { name: 'Ada', stream: null, screenStream: null, camOn: false, micOn: true }
/**
 * Only the two track getters are filled in, with one live video track and no audio.
 */
const picture = () =>
  ({ getVideoTracks: () => [{ readyState: 'live' }], getAudioTracks: () => [] }) as unknown as MediaStream

/**
 * `videoOff` is true by default, so a plain member's camera tile has no picture even though the
 * stream carries a live track.
 */
const member = (id: string, fields: Partial<CallParticipant> = {}): CallParticipant => ({
  ...{ id, name: id, stream: picture(), screenStream: null, videoOff: true, micOff: false },
  ...{ sharing: null, connState: 'connected', protocol: 5 },
  ...fields,
})
const tilesOf = (...members: CallParticipant[]) => buildTiles(OWN, members, STRANGERS)
const sharer = member('bea', { sharing: 'screen', screenStream: picture() })

// Each expected pair is one tile: whether it has a video track, and whether it is a control
// surface. A share takes both `sharing` and a stream to get its own tile; with protocol 3 it
// replaces the camera's picture instead of adding a tile.
test.each([
  [
    'gets a tile of its own',
    sharer,
    [
      [false, false],
      [true, true],
    ],
  ],
  ['whose picture has not come changes nothing', member('bea', { sharing: 'window' }), [[false, false]]],
  ['that has ended leaves no tile', member('bea', { screenStream: picture() }), [[false, false]]],
  ['of an older client takes the camera’s tile', member('bea', { sharing: 'screen', protocol: 3 }), [[true, true]]],
])('a share %s', (_, who, videoAndControl) => {
  // The first tile is one's own and is left out.
  const theirs = tilesOf(who).slice(1)
  expect(theirs.map((tile) => [tile.videoTrack !== null, tile.controlSurface])).toEqual(videoAndControl)
})

test('the stage goes to the pin, the speaker, the first member and oneself, and never to a screen by itself', () => {
  const tiles = tilesOf(sharer, member('cy'))
  const screen = screenTileId('bea')
  expect(focusTileId(tiles, screen, 'cy')).toBe(screen)
  expect(focusTileId(tiles, null, 'cy')).toBe('cy')
  expect(focusTileId(tiles, null, null)).toBe('bea')
  // With no members left, the speaker's id matches no tile and the stage falls to oneself.
  expect(focusTileId(tilesOf(), null, 'cy')).toBe('self')
})

test('a pin ends with its share, and a hidden video only when its person leaves', () => {
  const screen = screenTileId('bea')
  const arranged = { ...FIRST_ARRANGEMENT, pinned: screen, hiddenVideos: [screen] }
  // `toBe` asks for the very same object: when nothing is pruned, no new arrangement may be made.
  expect(pruned(arranged, tilesOf(sharer))).toBe(arranged)
  expect(pruned(arranged, tilesOf(member('bea')))).toMatchObject({ pinned: null, hiddenVideos: [screen] })
  expect(pruned(arranged, tilesOf()).hiddenVideos).toEqual([])
})

// The rows close to a boundary matter most: two tiles stand side by side from aspect 1 but not at
// 0.99, and six go from two columns at 1.7 to three at 16 / 9.
test.each([
  [1, 5, 1],
  [2, 0.99, 1],
  [2, 1, 2],
  [4, 16 / 9, 2],
  [6, 1.7, 2],
  [6, 16 / 9, 3],
  [7, 0.5, 2],
  [12, 2.4, 4],
])('%i tiles in a box of aspect %f stand in %i columns', (count, aspect, columns) =>
  expect(gridColumns(count, aspect)).toBe(columns),
)

/**
 * The id carries the traits: `self` is oneself, a `share` prefix marks a share, and only `dark`
 * has no video.
 */
const candidate = (id: string): Candidate => ({
  id,
  isSelf: id === 'self',
  isShare: id.startsWith('share'),
  hasVideo: id !== 'dark',
})

// Each row gives the ids, the options that differ from none, and the pick. A share beats both the
// speaker and the current tile, but not once it is popped out, even if pinned. With `videoOnly`
// the current tile stays although another member speaks, and a tile without video is never picked.
test.each<[string, Partial<PickOptions>, string | null]>([
  ['self', { pinned: 'self' }, null],
  ['self a', { pinned: 'self' }, 'self'],
  ['self a b', { active: 'b', current: 'a' }, 'b'],
  ['self a b', { current: 'b' }, 'b'],
  ['self a share1', { active: 'a', current: 'a' }, 'share1'],
  ['self a share1', { poppedOut: 'share1', pinned: 'share1' }, 'a'],
  ['self a b', { active: 'b', current: 'a', videoOnly: true }, 'a'],
  ['self share1 share2', { current: 'share2', videoOnly: true }, 'share2'],
  ['self dark', { active: 'dark', videoOnly: true }, null],
])('of "%s" with %j the mini view shows %s', (ids, options, picked) => {
  const none = { pinned: null, active: null, current: null, poppedOut: null, videoOnly: false }
  expect(pickMiniTile(ids.split(' ').map(candidate), { ...none, ...options })).toBe(picked)
})

test('the mini view and the pop-out’s frames shrink to their bounds', () => {
  expect([fitCard(300, 150), fitCard(200, 100)]).toEqual([
    { width: 210, insetY: 16 },
    { width: 160, insetY: 5 },
  ])
  // The portrait frame shrinks by 1280 / 1920 to 720x1280, while one already within the bound
  // isn't enlarged.
  expect([fitWithin(1080, 1920, 1280), fitWithin(640, 480, 1280)]).toEqual([
    { w: 720, h: 1280 },
    { w: 640, h: 480 },
  ])
})

test.each([30, 60])('of %i jittering frames a second the pop-out gets 30', (rate) => {
  // Every second frame comes 6 ms late. At 30 a second the gaps alternate between 39.3 and 27.3
  // ms, and the pacer must still pass all 300 frames; at 60 it must drop about half of the 600.
  const times = Array.from({ length: rate * 10 }, (_, at) => (at * 1000) / rate + (at % 2) * 6)
  expect(times.filter(createFramePacer()).length / 10).toBeCloseTo(30, 0)
})

test('a tile says why its person can’t be heard, but takes an idle second track for no fault', () => {
  const listening = { voice: 1.5, stream: 0.5, muted: false, deafened: false, outputVolume: 0.5 }
  // Each gain is multiplied by the output volume: 1.5 × 0.5 = 0.75 for the mic and 0.5 × 0.5 =
  // 0.25 for the screen.
  expect([gainOf('mic', listening), gainOf('screen', listening), silencedReason('Bea', listening)]).toEqual([
    0.75,
    0.25,
    null,
  ])
  // Being muted is named before being deafened.
  expect(silencedReason('Bea', { ...listening, muted: true, deafened: true })).toBe('You muted Bea for yourself')
  expect(silencedReason('Bea', { ...listening, outputVolume: 0 })).toBe("The call's output volume is at 0")

  const idle = { playing: false, playBlocked: false, sinkFailed: false }
  // One playing sink is enough to excuse an idle one. A lone idle sink is a fault only when the
  // last argument is true.
  expect(audibilityFault('Bea', [idle, { ...idle, playing: true }], true)).toBeNull()
  expect(audibilityFault('Bea', [idle], false)).toBeNull()
  expect(audibilityFault('Bea', [idle], true)).toBe("Bea's audio isn't playing")
  // Blocked playback is named before a failed sink, although it comes second in the list.
  expect(
    audibilityFault(
      'Bea',
      [
        { ...idle, sinkFailed: true },
        { ...idle, playBlocked: true },
      ],
      false,
    ),
  ).toBe('Playback was blocked')
})

test('the countdown rounds up and stops at zero; a group without a name is still named', () => {
  // 59,001 ms rounds up to 60 seconds, hence 1:00, and a negative rest shows as 0:00.
  expect([61_000, 59_001, -5].map(formatCountdown)).toEqual(['1:01', '1:00', '0:00'])
  expect(groupCallWaitingLine('  ')).toContain('Everyone in the group is notified')
})
