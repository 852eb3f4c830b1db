/*
 * Renders the developer pane with one bot and checks how often Refresh really asks for the list,
 * and which words a failed portal opening gets. The main process is played, so its answer can be
 * chosen for each case.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CH } from '../../../../../bridge/channels.ts'
import { playMain } from '../../../../test-bridge.ts'
import { DeveloperSettingsSection } from './DeveloperSettingsSection.tsx'

// Runs after a failed test as well, so that fake timers don't stall the waiting in the tests that
// follow.
afterEach(() => void vi.useRealTimers())

function openPane() {
  const bots = [{ id: 'b', name: 'Tally', createdAt: 1 }]
  const dev = { serverUrl: 'wss://chat.example', bots, botsFetchedAt: 1, requestBots: vi.fn(), releaseBots: vi.fn() }
  return { dev, ...render(<DeveloperSettingsSection dev={dev} />) }
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('Refresh asks once in two seconds, and checks until a list comes or that time is over', () => {
  vi.useFakeTimers()
  const { dev, rerender, unmount } = openPane()
  screen.getByText(/^Added .+ · never used$/)
  press('Refresh')
  press('Checking…')
  act(() => vi.advanceTimersByTime(2000))
  press('Refresh')
  rerender(<DeveloperSettingsSection dev={{ ...dev, botsFetchedAt: 2 }} />)
  press('Refresh')
  // Mounting asks once, and the first two presses on Refresh once each. The press on Checking…
  // adds nothing, nor does the last one: the new list brought the name Refresh back, but the two
  // seconds weren't over.
  expect(dev.requestBots).toHaveBeenCalledTimes(3)
  unmount()
  expect(dev.releaseBots).toHaveBeenCalledOnce()
})

test.each([
  ['network', /^Couldn’t reach the server/],
  ['not-authenticated', /^Your session has expired/],
] as const)('a portal that doesn’t open (%s) says why', async (reason, text) => {
  playMain().serve(CH.auth.openDeveloperPortal, () => ({ ok: false, reason }))
  openPane()
  press('Open developer portal')
  await screen.findByText(text)
})
