import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { playDomains } from '../../../app/test-domains.tsx'
import { messageAt } from '../../../ground/chat/test-messages.ts'
import { getMuteUntil, MUTE_FOREVER, setMuteUntil } from '../../../ground/prefs/index.ts'
import { MuteButton } from './MuteButton.tsx'
import { PinnedPanel } from './PinnedPanel.tsx'

vi.mock('../../../domains/friends/index.ts', async (original) => ({
  ...(await original<object>()),
  useBlockedIds: () => new Set(['eve']),
}))

const choose = (text: string) => userEvent.click(screen.getByText(text))
const press = (label: string) => userEvent.click(screen.getByLabelText(label))

test('muting a community with its channels shortens no mute, and unmuting them all clears every one', async () => {
  setMuteUntil('quiet', MUTE_FOREVER)
  setMuteUntil('brief', Date.now() + 60_000)
  render(<MuteButton conversationId="yard" label="Yard" scope="community" channelIds={['quiet', 'brief']} />)
  await press('Mute notifications for Yard')
  await choose('Also mute all channels')
  await choose('For 8 hours')
  expect(getMuteUntil('quiet')).toBe(MUTE_FOREVER)
  expect(getMuteUntil('brief')).toBeGreaterThanOrEqual(getMuteUntil('yard'))

  await press('Notification settings for Yard')
  await choose('Unmute community and all channels')
  expect(['yard', 'quiet', 'brief'].map(getMuteUntil)).toEqual([0, 0, 0])
  await press('Mute notifications for Yard')
  expect(screen.getByText('Also mute all channels').closest('button')?.getAttribute('aria-checked')).toBe('false')
})

test("a blocked sender's pin shows neither name nor words, and can still be reached and removed", async () => {
  const actions = { onJump: vi.fn(), onUnpin: vi.fn(), resolveAuthor: (name: string) => ({ name, isBot: true }) }
  const pins = [messageAt(1), messageAt(2, { fromUserId: 'eve' })]
  render(<PinnedPanel {...actions} messages={pins} onRequest={() => {}} selfId="me" canUnpin />, {
    wrapper: playDomains().wrapper,
  })
  expect(document.body.textContent).not.toMatch(/eve|text 2/)
  await press('Jump to the message from ada (bot)')
  await press('Unpin a blocked message')
  expect([actions.onJump.mock.calls, actions.onUnpin.mock.calls]).toEqual([[['m1']], [['m2']]])
})
