/*
 * Pins down the shell's small decisions by value: whether an address belongs to the page, which
 * folder a profile name gives, which display and position a window gets, and how a run of steps
 * ends. Most cases feed plain values to one function and compare the answer. The last one moves a
 * manual clock, so its three seconds take no real time.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { isSameDocument } from './page-rules.ts'
import { pickDisplay, placeIn } from './placement.ts'
import { userDataDirOf } from './profile.ts'
import { endsWithin, runSteps } from './steps.ts'

const BUILT = 'palvorin-app://page/index.html'
const SERVER = 'http://127.0.0.1:5173/index.html'

// A query or hash still leaves the built page itself, but another path or host doesn't. At the
// http server another path still counts, while another port doesn't.
test.each([
  [BUILT, `${BUILT}?a=1#b`, true],
  [BUILT, 'palvorin-app://page/popout/popout.html', false],
  [BUILT, 'palvorin-app://other/index.html', false],
  [BUILT, 'blob:palvorin-app://page/index.html', false],
  [BUILT, 'file:///index.html', false],
  [BUILT, '', false],
  [SERVER, 'http://127.0.0.1:5173/other', true],
  [SERVER, 'http://127.0.0.1:5174/index.html', false],
])('with the page at %s, %s is its own: %s', (own, address, isOwn) => {
  expect(isSameDocument(address, new URL(own))).toBe(isOwn)
})

test('a profile is one plain folder name', () => {
  expect(userDataDirOf('data', '')).toBe('data')
  expect(userDataDirOf('data', 'zoë 2.b')).toBe(join('data', 'profile-zoë 2.b'))
  // Such a name gives null, not a tidied folder. Some would climb out of the data folder; on
  // Windows a colon names a stream and a trailing dot is dropped.
  for (const name of ['..', '/../../x', 'a\\b', 'a:stream', 'a.', 'a\n']) expect(userDataDirOf('data', name)).toBeNull()
})

const AREA = { x: 100, y: 0, width: 1001, height: 500 }

test.each([
  [' Primary ', 71],
  ['secondary', 70],
  ['1', 71],
  ['70', 70],
  ['2', undefined],
  ['-1', undefined],
])('the harness display "%s" is %s', (value, id) => {
  // The primary display, 71, stands second, so "secondary" must find 70. "1" is an index and gives
  // 71, "70" is an id, and "2" is neither.
  const displays = [70, 71].map((id) => ({ id, bounds: AREA, workArea: AREA, scaleFactor: 1 }))
  expect(pickDisplay(value, displays, 71)?.id).toBe(id)
})

test('a placed window is centred, and kept in the work area', () => {
  // Centring gives x = 100 + (1001 - 800) / 2 = 200.5, expected as 200. The window is 100 taller
  // than the area, so y would be -50 and is held at 0.
  expect(placeIn(AREA, { width: 800, height: 600 })).toEqual({ x: 200, y: 0 })
  // The rightmost x that still fits is 100 + 1001 - 800 = 301.
  expect(placeIn(AREA, { width: 800, height: 400 }, { x: 900, y: -5 })).toEqual({ x: 301, y: 0 })
})

test('steps run in order past one that fails or hangs, and the wait for them ends', async () => {
  const clock = manualClock()
  const ran: string[] = []
  const steps = runSteps('quit', [
    ['first', () => ran.push('first')],
    ['throws', () => JSON.parse('{')],
    ['hangs', () => new Promise(() => {})],
    ['last', () => ran.push('last')],
  ])
  const ended = endsWithin(3000, steps, clock)
  clock.advance(3000)
  // Nothing is awaited before this: each step is started synchronously, so "last" has run although
  // "hangs" never settles.
  expect(ran).toEqual(['first', 'last'])
  expect(await ended).toBe(false)
})
