import { expect, test } from 'vitest'
import { channelTag, dmTag, eventTag, parseNotificationTag, sdmTag, searchHitTag, timeNoticeTag } from './tags.ts'

const item = { id: 'r', fromDay: '2026-03-31' }

test.each([
  ['friends', { kind: 'friends' }],
  [dmTag('a:b'), { kind: 'dm', userId: 'a:b' }],
  [sdmTag('a'), { kind: 'sdm', userId: 'a' }],
  [searchHitTag('group:g'), { kind: 'group', groupId: 'g' }],
  [searchHitTag('chan:t', 'c'), { kind: 'channel', communityId: 'c', channelId: 't' }],
  [eventTag('c', 'e'), { kind: 'event', communityId: 'c', eventId: 'e' }],
  [timeNoticeTag({ kind: 'nudge', communityId: 'c', item }), { kind: 'time', communityId: 'c', requestId: 'r' }],
  [timeNoticeTag({ kind: 'expiry', communityId: 'c', item }), { kind: 'mytime', communityId: 'c' }],
  [
    timeNoticeTag({ kind: 'expiry', communityId: 'c', item: { ...item, fromDay: '' } }),
    { kind: 'mytime', communityId: 'c' },
  ],
])('%s names its target', (tag, target) => {
  expect(parseNotificationTag(tag ?? '')).toEqual(target)
})

test('malformed tags and search hits name nothing', () => {
  const tags = ['', 'friends:', 'Friends', 'dm:', 'dm', 'mytime:c', 'event::e', 'chan:c:t', channelTag('c', 'a:b')]
  expect(tags.filter(parseNotificationTag)).toEqual([])
  expect(['chan:t', 'group:', 'sdm:a'].filter((conv) => searchHitTag(conv))).toEqual([])
})
