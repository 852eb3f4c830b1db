/*
 * Runs `isDone` on pairs of a written frame and the refusal it got, and expects true only where
 * the refusal says that what the frame asks for already holds. The refusals are spelled out in
 * full, while `isDone` builds its own from the shared helpers, so a change of their wording fails
 * here.
 */
import { expect, test } from 'vitest'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import { isDone } from './repeats.ts'

const on = { communityId: 'firm', requestId: 'r1' }
const approval: ClientFrame = { type: 'leave-request-decide', ...on, approve: true }
const refusal: ClientFrame = { type: 'schedule-change-decide', ...on, approve: false }
const withdrawal: ClientFrame = { type: 'leave-request-cancel', ...on }
/**
 * Its `fromDay` decides: the refusal naming 2026-03-02 means this very report exists, the one
 * naming 2026-02-27 is about another.
 */
const sick: ClientFrame = { type: 'sick-report', communityId: 'firm', fromDay: '2026-03-02' }

test.each([
  [approval, 'This request has already been approved and cannot be approved.', true],
  [approval, 'This request has already been declined and cannot be approved.', false],
  [approval, 'They already have approved leave on 2026-03-02.', false],
  [refusal, 'This request has already been declined and cannot be declined.', true],
  [refusal, 'This request has already been approved and cannot be declined.', false],
  [withdrawal, 'This request has been cancelled and cannot be cancelled.', true],
  [withdrawal, 'This request has already been approved and cannot be cancelled.', false],
  [sick, 'There is already an open sick report from 2026-03-02. End that one first.', true],
  [sick, 'There is already an open sick report from 2026-02-27. End that one first.', false],
])('%o, written twice and refused with "%s", is done: %s', (frame, words, done) => {
  expect(isDone(frame, words)).toBe(done)
})
