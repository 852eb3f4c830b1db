import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { type ConversationsApi, ConversationsContext } from '../../domains/conversations/index.ts'
import { ADA } from '../../domains/dms/test-dms.ts'
import { testFriends } from '../../domains/friends/test-friends.tsx'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { ConversationsRail } from './ConversationsRail.tsx'

const lastMessage = { fromUserId: 'ada', body: 'my password', kind: 'text' } as const
const LISTED: ConversationsApi = {
  conversationList: [{ kind: 'dm', id: 'ada', unread: 0, lastActivityTs: 1, lastMessage }],
  hideConvo() {},
  unhideConvo() {},
  setConvoMute() {},
}

function railWith(friends: FriendRecord[]) {
  const { wrapper, list, dms } = testFriends()
  const actions = { onShowFriends() {}, onSelectFriend() {}, onCloseConvo() {} }
  const openActivity = { ada: 1, bea: 1 }
  list({ friends })
  render(
    <ConversationsContext value={LISTED}>
      <ConversationsRail
        self={{ id: 'me' }}
        showingFriends
        selectedFriend={null}
        openActivity={openActivity}
        {...actions}
      />
    </ConversationsContext>,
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
