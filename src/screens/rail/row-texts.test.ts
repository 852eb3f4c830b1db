import { expect, test } from 'vitest'
import { shortDate } from '../../../shared/days.ts'
import { messageAt, ownMessageAt } from '../../ground/chat/test-messages.ts'
import { dmRowPreview, type PreviewSources, railTimeLabel } from './row-texts.ts'

const NOTHING: PreviewSources = { messages: [], reachesNewest: true, snapshot: undefined, unread: 0, selfId: 'me' }
const snapshot = { fromUserId: 'me', body: 'listed', kind: 'text' } as const
const photo = { mediaId: 'p', kind: 'image', mime: 'image/png', name: 'p.png', bytes: 1, sha256: '' } as const

test.each<[string, Partial<PreviewSources>]>([
  ['text 2', { messages: [ownMessageAt(1), messageAt(2)], snapshot }],
  ['You: 📷 Attachment', { messages: [ownMessageAt(1, { body: ' ', attachments: [photo] })] }],
  ['You: listed', { messages: [messageAt(1)], reachesNewest: false, snapshot }],
  ['3 new messages', { unread: 3 }],
  ['', {}],
])('a row previews %j', (line, sources) => expect(dmRowPreview({ ...NOTHING, ...sources })).toBe(line))

test('a row’s time is the hour today, the weekday for six days, then the date', () => {
  const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).getTime()
  const labels = [at(31, 0, 5), at(25, 0, 0), at(24, 23, 59)].map((ts) => railTimeLabel(ts, at(31, 15, 0)))
  const weekday = new Date(at(25, 0, 0)).toLocaleDateString(undefined, { weekday: 'short' })
  expect(labels).toEqual(['00:05', weekday, shortDate(at(24, 23, 59))])
})
