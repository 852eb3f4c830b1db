import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { ADA, testDms } from '../../domains/dms/test-dms.ts'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { constant } from '../../ground/state/source.ts'
import { ConversationsRail } from './ConversationsRail.tsx'

const lastMessage = { fromUserId: 'ada', body: 'my password', kind: 'text' } as const
const conversationList = [{ kind: 'dm', id: 'ada', unread: 0, lastActivityTs: 1, lastMessage }] as const

function railWith(friends: FriendRecord[]) {
  const dms = testDms()
  const { wrapper } = playDomains(
    { friends: { friends }, conversations: { conversationList } },
    { sources: { dms: dms.api } },
  )
  const actions = { onShowFriends() {}, onSelectFriend() {}, onCloseConvo() {} }
  const openActivity = constant({ ada: 1, bea: 1 })
  render(
    <ConversationsRail
      self={{ id: 'me' }}
      showingFriends
      selectedFriend={null}
      openActivity={openActivity}
      {...actions}
    />,
    { wrapper },
  )
  return dms
}

test('a message redraws its own row and no other', () => {
  const nameRead = vi.fn(() => 'Bea')
  const dms = railWith([ADA, Object.defineProperty({ ...ADA, userId: 'bea' }, 'displayName', { get: nameRead })])
  expect(screen.queryByText('Bea')).not.toBeNull()
  nameRead.mockClear()
  act(() => dms.receive(messageAt(2)))
  expect(screen.queryByText('text 2')).not.toBeNull()
  expect(nameRead).not.toHaveBeenCalled()
})

test('the words of a thread’s only message go when it is deleted', () => {
  const dms = railWith([ADA])
  expect(screen.queryByText('my password')).not.toBeNull()
  act(() => dms.page([1], { hasMore: false }))
  act(() => dms.handle({ type: 'dm-deleted', messageId: 'm1' }))
  expect(screen.getByRole('listitem').textContent).not.toMatch(/my password|text 1/)
})
