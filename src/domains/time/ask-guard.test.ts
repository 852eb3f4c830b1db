/*
 * One guard on a hand-moved clock gets four asks for the same key, and the sends that get through
 * are counted.
 */
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createAskGuard } from './ask-guard.ts'

test('the same read goes out once in three seconds, unless it was forgotten', () => {
  const [clock, send] = [manualClock(), vi.fn()]
  const { askOnce, forget } = createAskGuard(clock)
  for (const step of [() => {}, () => clock.advance(2999), () => clock.advance(1), () => forget('a')]) {
    step()
    askOnce('a', send)
  }
  // The ask at 2999 ms is held back; those at 0 ms, at 3000 ms and after `forget` go out.
  expect(send).toHaveBeenCalledTimes(3)
})
