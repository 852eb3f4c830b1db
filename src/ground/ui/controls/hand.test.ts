import { beforeAll, expect, test } from 'vitest'
import { followHand, wasAimedBefore } from './hand.ts'

beforeAll(followHand)

let now = 0
const at = (event: Event) => Object.defineProperty(event, 'timeStamp', { value: now })

/** In steps of 10 pixels and 10 ms. */
function reach(from: number, to: number) {
  const step = to > from ? 10 : -10
  for (let x = from + step; x !== to + step; x += step) {
    now += 10
    window.dispatchEvent(at(new MouseEvent('pointermove', { clientX: x })))
  }
}

test.each([
  ['another window', () => document.documentElement.dispatchEvent(new Event('pointerleave')), true],
  ['the keyboard', () => window.dispatchEvent(at(new KeyboardEvent('keydown'))), true],
  ['where it rested', () => {}, false],
])('a hand that comes from %s set out before it is seen: %3$s', (_, leave, isBefore) => {
  now += 1000
  leave()
  now += 1000
  const isSeenAt = now
  reach(0, 100)
  expect(wasAimedBefore(isSeenAt - 500)).toBe(isBefore)
})

test.each([
  { what: 'goes too far by 40 pixels and comes back', end: 560, isSame: true },
  { what: 'turns back to another target', end: 300, isSame: false },
])('a hand that $what has the same target: $isSame', ({ end, isSame }) => {
  now += 1000
  const setsOutAt = now
  reach(0, 600)
  reach(600, end)
  expect(wasAimedBefore(setsOutAt + 100)).toBe(isSame)
})

test.each([
  ['typed since', { key: 'a' }, false],
  ['only held down the key to talk', { key: 'a', repeat: true }, true],
  ['only held down Shift', { key: 'Shift' }, true],
])('whoever has %s may have chosen what was there before: %3$s', (_, key, isBefore) => {
  now += 1000
  reach(0, 100)
  const appearedAt = now
  now += 10
  window.dispatchEvent(at(new KeyboardEvent('keydown', key)))
  reach(100, 200)
  expect(wasAimedBefore(appearedAt)).toBe(isBefore)
})
