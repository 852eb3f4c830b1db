import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { writeDraft } from '../../domains/drafts/index.ts'
import { messageAt, messagesAt } from '../../ground/chat/test-messages.ts'
import { useReplyTo } from './use-reply-to.ts'

const visit = (draftKey: string | null, history = { messages: messagesAt([1]), hasMore: true, hasMoreNewer: false }) =>
  renderHook(() =>
    useReplyTo(
      draftKey,
      history,
      (name) => ({ name, isBot: false }),
      () => {},
    ),
  )

test('whoever comes back to a half-written reply still answers that message, until it is sent', () => {
  const thread = visit('ada')
  act(() => thread.result.current.handleReply(messageAt(1)))
  writeDraft('ada', 'Gladly', false)
  thread.unmount()
  expect(visit('cy').result.current.replyingTo).toBeNull()

  const again = visit('ada')
  expect(again.result.current.replyingTo?.id).toBe('m1')
  act(() => void again.result.current.takeReply())
  again.unmount()
  expect(visit('ada').result.current.replyingTo).toBeNull()
})

test.each([
  ['without a word', 'bea'],
  ['in a thread that stores nothing', null],
])('a reply %s ends with its thread', (_, draftKey) => {
  const thread = visit(draftKey)
  act(() => thread.result.current.handleReply(messageAt(1)))
  thread.unmount()
  expect(visit(draftKey).result.current.replyingTo).toBeNull()
})

test.each([
  ['there', [1, 2, 3], true, false],
  ['deleted', [1, 3], true, true],
  ['older than what is loaded', [3, 4], true, false],
  ['deleted at the very start', [3, 4], false, true],
])('an original that is %s', (_, times, hasMore, isDeleted) => {
  const thread = visit(null, { messages: messagesAt(times), hasMore, hasMoreNewer: false })
  act(() => thread.result.current.handleReply(messageAt(2)))
  expect(thread.result.current.isOriginalDeleted).toBe(isDeleted)
})
