/*
 * Plays the contact row against a connected secret controller whose server messages and vault host
 * are simulated. `show` renders the row and then lets the controller hear a page for kit, so a
 * test starts after the first lookup unless the vault is not certified. From there the tests steer
 * the host mocks or further server messages and read what is drawn.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { playDomains } from '../../../app/test-domains.tsx'
import { connectedSync, lateAnswer, page, pinOf, uncertified } from '../../../domains/secret/identity/test-sync.ts'
import type { SecretVaultState } from '../../../domains/secret/index.ts'
import { controllerSlice } from '../../../domains/secret/sync.ts'
import { SecretContactRow } from './SecretContactRow.tsx'

/**
 * Without a `report` the vault counts as approved, which the tests that expect a row rely on.
 */
async function show(report?: SecretVaultState) {
  const played = await connectedSync(report)
  const { wrapper } = playDomains({}, { sources: { secret: controllerSlice(played.controller).api } })
  const { container } = render(<SecretContactRow userId="kit" name="Kit" />, { wrapper })
  await act(() => played.hear(page('kit')))
  return { ...played, container }
}

test('an install that is not approved shows no row and looks nobody up', async () => {
  const { container, sentOf } = await show(uncertified())
  expect([container.innerHTML, sentOf('secret-roster-req')]).toEqual(['', []])
})

test('comparing numbers closes the dialog, and asks the vault once', async () => {
  const { host } = await show()
  const answer = lateAnswer<ReturnType<typeof pinOf>>()
  // The answer is held back so that the second click on the row's button falls while the first
  // request is open. That click must neither bring the dialog back nor reach the vault.
  host.setVerified.mockReturnValue(answer.promise)
  await userEvent.click(screen.getByRole('button', { name: 'Verify in person…' }))
  await screen.findByText(/^Nothing to compare yet/)
  await userEvent.click(screen.getByRole('button', { name: 'Compare numbers instead…' }))
  await userEvent.click(screen.getByRole('button', { name: 'Verify in person…' }))
  expect([screen.queryByRole('dialog'), host.setVerified.mock.calls]).toEqual([null, [['me', 'kit', true]]])
  await act(async () => answer.resolve(pinOf('kit', { verified: true })))
  screen.getByRole('button', { name: 'Unverify' })
})

test('a friend’s list that was caught lying stays red while the server checks nothing further', async () => {
  const { controller, host, hear } = await show()
  host.pin.mockResolvedValue(pinOf('kit', { tampered: { reason: 'fork', at: 1 } }))
  act(() => void controller.fetchContact('kit'))
  await screen.findByText('Safety number can’t be trusted')
  // The refusal arrives after the fork is known, and must not replace the warning or take away its
  // button.
  await act(() => hear({ type: 'secret-roster-refused', userId: 'kit', reason: 'rate-limited' }))
  screen.getByRole('button', { name: 'Trust again…' })
})
