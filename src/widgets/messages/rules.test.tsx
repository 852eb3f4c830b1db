import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { PendingDm } from '../../ground/chat/pending.ts'
import { tallyReactions } from './actions/reactions.ts'
import { pendingBubbles } from './pending-rows.ts'
import { SeenByRow } from './SeenByRow.tsx'

test('quick reactions come first, each before or after its tones as first used, then all others', () => {
  const reactions = ['🦄 a', '👍 a', '🔥 a', '❤ a', '👍 me', '👍🏽 a'].map((one) => {
    const [emoji = '', userId = ''] = one.split(' ')
    return { emoji, userId }
  })
  const chips = tallyReactions(reactions, 'me').map(({ emoji, count, mine }) => `${emoji}${count}${mine ? '!' : ''}`)
  expect(chips).toEqual(['👍2!', '👍🏽1', '🔥1', '🦄1', '❤1'])
})

test('a waiting send sorts after the newest message, is sent once echoed, and keeps its bubble', () => {
  const send: PendingDm = { nonce: 'n', toUserId: 'ada', body: ' hi ', queuedAt: 5, failed: 'timeout' }
  const [alone] = pendingBubbles([send], 'me')
  expect(alone).toMatchObject({ m: { id: 'pending:n', body: 'hi', ts: 5 }, failure: 'timeout', canRetry: true })
  expect(pendingBubbles([send], 'me', 1)[0]).toBe(alone)
  expect(pendingBubbles([send], 'me', 9)[0]?.m.ts).toBe(10)
  expect(pendingBubbles([{ ...send, sentId: 'm' }], 'me')[0]).toMatchObject({ failure: undefined, canRetry: false })
})

test('of ten readers eight are drawn, and all are named', () => {
  render(<SeenByRow members={[...'ABCDEFGHIJ'].map((name) => ({ userId: name, displayName: name }))} />)
  expect(screen.getByRole('status', { name: 'Seen by A, B, C, D, E, F, G, H, I, J' }).textContent).toBe(
    'Seen byABCDEFGH+2',
  )
})
