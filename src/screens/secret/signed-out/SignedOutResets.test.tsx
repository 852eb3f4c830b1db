import { render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { press } from '../test-screen.tsx'
import { SignedOutResets } from './SignedOutResets.tsx'

afterEach(() => void vi.unstubAllGlobals())

function open(accounts: string[]) {
  const vetoes = [false, true]
  const pending = { resetId: 'reset', landsAt: Date.now() + 71 * 3_600_000 }
  const secret = {
    accounts: async () => accounts,
    resetCheckSig: async (userId: string) => (userId === 'keyless' ? null : { sig: 'sig' }),
    vetoSig: async () => 'sig',
    async httpPost(_server: string, path: string, { userId }: { userId: string }) {
      const body = path.endsWith('veto') ? { ok: vetoes.shift() } : { ok: userId === 'robbed', pending }
      return { status: 200, body }
    },
  }
  vi.stubGlobal('palvorin', { secret })
  render(<SignedOutResets serverUrl="wss://chat.example" />)
}

test('a pending reset hides the unchecked notice, and is called stopped only when the server says so', async () => {
  open(['unanswered', 'keyless', 'robbed'])
  const banner = await screen.findByRole('alert')
  expect(document.body.textContent).toBe(banner.textContent)
  expect(banner.textContent).toContain('Takes effect in 2 days.')
  await press('Stop this reset')
  expect(banner.textContent).toContain('Couldn’t stop it')
  await press('Stop this reset')
  expect(banner.textContent).toBe('Cancelled. Change your password if you didn’t ask for it.')
})

test('a check without a usable answer says so', async () => {
  open(['keyless', 'unanswered'])
  await screen.findByText(/^Couldn’t check whether/)
  expect(screen.queryByRole('alert')).toBeNull()
})
