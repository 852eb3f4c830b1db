import { expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import { TYPING_IDLE_MS } from '../../ground/chat/timing.ts'
import { createTypingMarks } from '../../ground/chat/typing.ts'
import { createTypingSignal } from './typing-signal.ts'

test('someone who types for a minute is shown as typing throughout, and no longer once they pause', () => {
  const clock = manualClock()
  const friendSees = createTypingMarks(clock)
  const report = vi.fn((isTyping: boolean) => friendSees.set('ada', isTyping))
  const signal = createTypingSignal(clock, report)

  for (let key = 0; key < 120; key++) {
    signal.edited('words')
    clock.advance(500)
    expect(friendSees.marks.get().ada).toBe(true)
  }
  expect(report.mock.calls.length).toBeLessThanOrEqual(20)
  clock.advance(TYPING_IDLE_MS)
  expect(friendSees.marks.get().ada).toBe(false)
})
