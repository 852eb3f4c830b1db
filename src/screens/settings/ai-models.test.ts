/*
 * Checks how the AI settings models narrow the raw AI state by server feature and by friendship.
 * The models helper runs the friend and AI hooks, lays fixed drafts, reach rows and consents over
 * their state, and builds both models from the result. The tests then look at which sections
 * appear, which consents are listed, and which arguments a change of consent sends.
 */
import { renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ServerFeatures } from '../../../shared/frames/index.ts'
import { type AiApi, useAiSync } from '../../domains/ai/index.ts'
import { useFriendSync } from '../../domains/friends/index.ts'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { friend } from '../../widgets/forwarding/test-forwards.ts'
import { aiModel, aiPrivacyModel } from './ai-models.ts'

const friends = ['Kit', 'Noor', 'Ilvo'].map(friend)
const self = { id: 'me', username: 'Me#0001', displayName: 'Me' }

/**
 * The id 'stranger' is in both lists but is no friend, so it must drop out of both. For ilvo the
 * request is later than the decision, the reverse of kit, which makes the two cases tell apart
 * which time serves as the version.
 */
const held: Partial<AiApi> = {
  aiDrafts: [{ id: 'd', tokenName: 'Helper', body: 'hi', target: { kind: 'group', groupId: 'g' } }],
  aiReach: ['stranger', 'noor'].map((userId) => ({ userId, status: 'ask' })),
  aiPermissions: [
    { fromUserId: 'stranger', state: 'allowed', requestedAt: 1, decidedAt: 1 },
    { fromUserId: 'noor', state: 'declined', requestedAt: 1, decidedAt: 2, quiet: true, seePresence: false },
    { fromUserId: 'kit', state: 'allowed', requestedAt: 1, decidedAt: 3 },
    { fromUserId: 'ilvo', state: 'pending', requestedAt: 4, decidedAt: 1 },
  ],
}

function models(features: ServerFeatures) {
  const { api } = renderHook(() => useFriendSync({ send: () => true })).result.current
  const slice = renderHook(() => useAiSync({ send: () => true, friendsRef: { current: [] } })).result.current
  // The order matters: held replaces the empty lists of the fresh slice, and the mock comes last
  // so that calls are recorded instead of sent.
  const ai = { ...slice.api.get(), ...held, setAiPermission: vi.fn() }
  const around = { friends, groups: { g: groupOf('g', [], { name: 'Crew' }) }, communities: {}, selfId: 'me' }
  return {
    ai,
    own: aiModel(ai, features, 'wss://chat.example/', around),
    privacy: aiPrivacyModel(ai, features, self, { ...api.get(), friends }),
  }
}

test('each server feature brings its own sections', () => {
  expect(models({ aiSettings: true, aiReach: true })).toMatchObject({ own: null, privacy: null })

  const basic = models({ aiDms: true })
  expect(basic.own).toMatchObject({ mcpUrl: 'https://chat.example/mcp', tokens: null })
  expect(basic.own).not.toHaveProperty('settings')
  expect(models({ aiDms: true, aiSettings: true }).own?.settings).not.toHaveProperty('reach')
  expect(Object.keys(basic.privacy ?? {})).toEqual(['entries', 'request', 'set', 'allowDeclined'])

  expect(models({ aiDms: true, aiSettings: true, aiReach: true }).own?.settings).toMatchObject({
    places: [{ name: 'Crew', allowsAi: false }],
    drafts: [{ draft: { id: 'd' }, where: 'Crew' }],
    reach: { friends: [{ userId: 'noor', name: 'Noor', status: 'ask' }] },
  })
})

test('privacy lists the decided consents of friends', () => {
  // A strict comparison also fails on a key that is present but undefined, so kit must have no
  // declined or seePresence key.
  expect(models({ aiDms: true }).privacy?.entries).toStrictEqual([
    { userId: 'noor', name: 'Noor', on: false, declined: true, decidedAt: 2, quiet: true, seePresence: false },
    { userId: 'kit', name: 'Kit', on: true, decidedAt: 3, quiet: false },
  ])
})

test('a change of consent names the state and the version that it saw', () => {
  const { privacy, ai } = models({ aiDms: true })
  privacy?.set('kit', false)
  privacy?.set('ilvo', true)
  privacy?.set('nobody', true)
  privacy?.allowDeclined('noor', false)
  // Each version is the later time of the record, such as 4 for ilvo (requested 4, decided 1), and
  // -1 stands for no record.
  expect(ai.setAiPermission.mock.calls).toEqual([
    ['kit', false, 'allowed', 3],
    ['ilvo', true, 'off', 4],
    ['nobody', true, 'off', -1],
    ['noor', true, 'declined', 2, false],
  ])
})
