import { expect, test } from 'vitest'
import { railTimeLabel, shortDate } from '../../../shared/days.ts'
import type { GroupRecord } from '../../../shared/frames/index.ts'
import { messageAt, ownMessageAt } from '../../ground/chat/test-messages.ts'
import { dmRowPreview, groupRowPreview, type PreviewSources } from './row-texts.ts'

const NOTHING: PreviewSources = {
  messages: [],
  reachesNewest: true,
  reachesOldest: false,
  staleUpTo: undefined,
  listed: undefined,
  unread: 0,
  selfId: 'me',
}
const listed = { lastActivityTs: 5, lastMessage: { fromUserId: 'me', body: 'listed', kind: 'text' } } as const
const photo = { mediaId: 'p', kind: 'image', mime: 'image/png', name: 'p.png', bytes: 1, sha256: '' } as const

test.each<[string, string, Partial<PreviewSources>]>([
  ['a deleted last message', 'text 2', { messages: [ownMessageAt(1), messageAt(2)], listed }],
  ['a photo', 'You: 📷 Attachment', { messages: [ownMessageAt(1, { body: ' ', attachments: [photo] })] }],
  ['a jump', 'You: listed', { messages: [messageAt(1)], reachesNewest: false, listed }],
  ['a message written during an outage', 'You: listed', { messages: [messageAt(2)], staleUpTo: 2, listed }],
  ['a deletion during an outage', 'You: listed', { messages: [messageAt(7)], staleUpTo: 7, listed }],
  ['a message since the outage', 'text 6', { messages: [messageAt(2), messageAt(6)], staleUpTo: 2, listed }],
  ['only a count', '3 new messages', { unread: 3 }],
  ['nothing', '', {}],
])('after %s a friend’s row reads %j', (_, line, sources) => {
  expect(dmRowPreview({ ...NOTHING, ...sources })).toBe(line)
})

const members = ['Me', 'Ada'].map(
  (name) => ({ userId: name.toLowerCase(), displayName: name, role: 'member', status: 'online' }) as const,
)
const group: GroupRecord = { id: 'g', name: '', ownerId: 'me', members }

test.each<[string, Partial<PreviewSources>]>([
  ['Ada: text 1', { messages: [messageAt(1)] }],
  ['You: listed', { listed }],
  ['Someone started a group call', { messages: [messageAt(1, { fromUserId: 'left', kind: 'call' })] }],
  ['Blocked message', { messages: [messageAt(1, { fromUserId: 'troll', kind: 'call' })] }],
  ['2 members', {}],
])('a group’s row reads %j', (line, sources) => {
  expect(groupRowPreview(group, { ...NOTHING, ...sources }, ['troll'])).toBe(line)
})

test('a row’s time is the hour today, the weekday for six days, then the date', () => {
  const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).getTime()
  const labels = [at(31, 0, 5), at(25, 0, 0), at(24, 23, 59)].map((ts) => railTimeLabel(ts, at(31, 15, 0)))
  const weekday = new Date(at(25, 0, 0)).toLocaleDateString(undefined, { weekday: 'short' })
  expect(labels).toEqual(['00:05', weekday, shortDate(at(24, 23, 59))])
})
