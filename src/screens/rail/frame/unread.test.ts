import { expect, test } from 'vitest'
import type { FriendRecord } from '../../../../shared/frames/index.ts'
import { unreadDmStack } from './unread.ts'

const friend = (name: string): FriendRecord => ({ userId: name, username: name, displayName: name, status: 'online' })

test('friends with unread messages stand by their latest activity, then by name', () => {
  const friends = ['Teun', 'Noor', 'Ilvo', 'Kit', 'Hanne'].map(friend)
  const unread = { Teun: 1, Noor: 1, Ilvo: 4, Kit: 0, Hanne: 1, Stranger: 9 }
  const dms = { Noor: [{ id: 'm', fromUserId: 'Noor', body: 'hi', ts: 9 }] }
  const listed = [{ id: 'Teun', kind: 'dm', unread: 1, lastActivityTs: 5 }] as const

  const stack = unreadDmStack(friends, { dms, unread, mentionUnread: {} }, listed)
  expect(stack.map((entry) => entry.friend.userId)).toEqual(['Noor', 'Teun', 'Hanne', 'Ilvo'])
})
