/*
 * Draws real rolls in a browser and checks whether they are played, what they show and what a
 * screen reader is told. `drawRoll` gives a roll a fresh id and a chosen age, so a test picks
 * between a played roll and a settled one. What counts as visible is asked of the browser through
 * `shownAt`, since hidden faces and symbols are in the document too.
 */
import { screen } from '@testing-library/react'
import { expect, onTestFinished, test } from 'vitest'
import { hearServerTime } from '../../../ground/chat/server-time.ts'
import { drawPage } from '../../../ground/ui/overlay/test-page.tsx'
import { reduceMotion } from '../test-motion.ts'
import { DiceRoll } from './DiceRoll.tsx'

async function drawRoll(kind: string, value: number, { messageId = crypto.randomUUID(), age = 0 } = {}) {
  const { unmount } = await drawPage(<DiceRoll dice={{ kind, value }} messageId={messageId} ts={Date.now() - age} />)
  const roll = screen.getByRole('img', { name: /, result / })
  // The games load lazily, so the labelled box is there before its scene.
  await expect.poll(() => roll.childElementCount).toBeGreaterThan(0)
  // `getAnimations` also reports CSS transitions, which is how several of the scenes move.
  return { roll, unmount, moves: () => roll.getAnimations({ subtree: true }).length > 0 }
}

/**
 * The topmost element at the centre of the given one, which is another element when that is
 * covered or clipped.
 */
function shownAt(element: Element) {
  const { x, y, width, height } = element.getBoundingClientRect()
  return document.elementFromPoint(x + width / 2, y + height / 2)
}

test.each(['die', 'dart', 'bowl', 'basketball', 'soccer', 'slot'])('a fresh %s is played', async (kind) => {
  const { moves } = await drawRoll(kind, 4)
  await expect.poll(moves).toBe(true)
})

test('a roll is drawn settled the second time, from history by the service’s clock, and under reduced motion', async () => {
  // The bowling ball is drawn only in a roll that is played.
  async function isPlayed(when: Parameters<typeof drawRoll>[2]) {
    const { roll, unmount } = await drawRoll('bowl', 6, when)
    expect(roll.textContent).toBe('Strike!')
    const hasBall = roll.querySelector('circle') !== null
    unmount()
    return hasBall
  }
  const messageId = crypto.randomUUID()
  expect(await isPlayed({ messageId })).toBe(true)
  expect(await isPlayed({ messageId })).toBe(false)
  // The limit itself is no longer fresh: 12 000 is not less than 12 000.
  expect(await isPlayed({ age: 12_000 })).toBe(false)
  // The clock offset outlives a test, so it is put back even when an expectation fails.
  onTestFinished(() => hearServerTime(0, 0))
  hearServerTime(0, 60_000) // the clock of this computer is a minute fast
  // With the minute taken off, the ages are 0 and 12 seconds by the service's clock.
  expect([await isPlayed({ age: 60_000 }), await isPlayed({ age: 72_000 })]).toEqual([true, false])
  hearServerTime(0, 0)
  await reduceMotion()
  expect(await isPlayed({})).toBe(false)
})

test.each([1, 2, 3, 4, 5, 6, 7])('a die of %i turns that many pips to the viewer, or one', async (value) => {
  const { roll } = await drawRoll('die', value, { age: 60_000 })
  // The centre may hit a pip or the bare face, so the search climbs to the face and counts its
  // pips. A 7 has no face and falls back to the 1.
  expect(shownAt(roll)?.closest('[data-face]')?.childElementCount).toBe(value > 6 ? 1 : value)
})

test('the reels show the symbols of the result', async () => {
  // 58 - 1 = 57, which is 1 + 2 * 4 + 3 * 16, so the reels stop at symbols 1, 2 and 3.
  const { roll } = await drawRoll('slot', 58, { age: 60_000 })
  const shown = [...roll.querySelectorAll('img')].filter((symbol) => shownAt(symbol) === symbol)
  expect(shown.map(({ alt }) => alt)).toEqual(['🍇', '🍋', '🔔'])
  expect(roll.ariaLabel).toBe('slot spin, result 58')
})

test('a game that this client doesn’t know draws nothing', async () => {
  // Plain objects inherit a property of this name, so a careless lookup by kind would find
  // something.
  const { container } = await drawPage(<DiceRoll dice={{ kind: 'constructor', value: 1 }} messageId="m1" ts={0} />)
  expect(container.innerHTML).toBe('')
})
