import { expect, test } from 'vitest'
import { countDroppedActions } from './dropped-actions.ts'
import { readStoredOutbox } from './outbox-policy.ts'

test("the person's own actions are counted by kind, and what the program sent by itself is not", () => {
  const actions = ['dm-send', 'channel-send', 'group-edit', 'dm-delete', 'report-user', 'block-user', 'group-leave']
  const housekeeping = ['dm-read', 'dm-history-req', 'profile-request', 'media-fetch', 'voice-leave']
  const entries = readStoredOutbox([...actions, ...housekeeping].map((type) => ({ msg: { type } })))
  expect(countDroppedActions(entries)).toEqual({ messages: 2, edits: 1, deletions: 1, reports: 1, others: 2 })
})
