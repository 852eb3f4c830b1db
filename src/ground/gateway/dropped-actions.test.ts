/*
 * Feeds one mixed list of frames through the stored-queue reader and checks the tally for each
 * kind. The two `others` are `block-user` and `group-leave`, which is no call leave and so counts
 * as an action.
 */
import { expect, test } from 'vitest'
import { countDroppedActions } from './dropped-actions.ts'
import { readStoredOutbox } from './outbox-policy.ts'

test("the person's own actions are counted by kind, and what the program sent by itself is not", () => {
  const onMessages = ['dm-send', 'channel-send', 'group-edit', 'dm-delete', 'channel-delete-msg']
  const actions = [
    ...onMessages,
    'report-user',
    'block-user',
    'group-leave',
    'leave-request',
    'sick-report',
    'leave-request-decide',
  ]
  // `profile-request` and `media-fetch` match no name pattern; they go uncounted because they are
  // queued at most once.
  const housekeeping = [
    'dm-read',
    'dm-history-req',
    'profile-request',
    'media-fetch',
    'voice-leave',
    'leave-request-list-req',
  ]
  const fields = { toUserId: 'u', groupId: 'g', channelId: 'c', messageId: 'm', body: 'hi', newBody: 'ho' }
  const entries = readStoredOutbox([...actions, ...housekeeping].map((type) => ({ msg: { type, ...fields } })))
  expect(countDroppedActions(entries)).toEqual({
    messages: 2,
    edits: 1,
    deletions: 2,
    reports: 1,
    leaveRequests: 1,
    hoursRequests: 0,
    sickReports: 1,
    decisions: 1,
    others: 2,
  })
})
