import { expect, test } from 'vitest'
import { effectiveWidth, PANES } from './pane-sizes.ts'

test.each([
  ['railColumn', 400, 700, 328],
  ['railColumn', 400, 400, 220],
  ['railColumn', 9000, null, 420],
  ['railColumn', -5, 1000, 220],
  ['memberList', 240, 480, 180],
  ['memberList', 240, 479, null],
  ['calPanel', 380, 600, 300],
  ['callPanel', Number.MAX_SAFE_INTEGER, 1001, 501],
  ['callPanel', Number.MAX_SAFE_INTEGER, 440, 260],
  ['callPanel', 330, 439, null],
] as const)('%s chosen at %d in a container of %s is drawn at %s', (id, chosen, container, drawn) => {
  expect(effectiveWidth(PANES[id], chosen, container)).toBe(drawn)
})
