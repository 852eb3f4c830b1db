// Draws a screen of the company "firm", for a test that plays its server.
import { act, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { vi } from 'vitest'
import type { CommunityRecord, ServerFeatures, ServerFrame } from '../../../../shared/frames/index.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { FIRM, FIRM_FRAMES } from '../../../domains/time/test-company.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { ConfirmProvider } from '../../../ground/ui/feedback/index.ts'

export const buttonNamed = (name: string | RegExp) => screen.queryByRole('button', { name })

/**
 * Throws when no such button exists. The async act also lets promises that the click started
 * settle before the test goes on.
 */
export const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })))

/**
 * Sets the whole value in one change event, with no separate key presses.
 */
export const type = (label: string | RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })

/**
 * Needs fake timers to be switched on by the test, since it moves their clock past the load
 * timeout.
 */
export const waitInVain = () => act(() => void vi.advanceTimersByTime(SCHEDULE_LOAD_TIMEOUT_MS))

export function showInFirm(
  draw: (community: CommunityRecord) => ReactNode,
  features: ServerFeatures,
  ...frames: ServerFrame[]
) {
  // The company’s frames are heard before the first render and the test’s own frames after it.
  // What was sent up to then is thrown away, so takeWrites starts from an empty list.
  const played = playDomains({ connection: { features } })
  const page = (fields?: Partial<CommunityRecord>) => <ConfirmProvider>{draw({ ...FIRM, ...fields })}</ConfirmProvider>
  played.hear(...FIRM_FRAMES)
  const { rerender } = render(page(), { wrapper: played.wrapper })
  played.hear(...frames)
  played.takeSent()
  return {
    ...played,
    /** Returns the frames sent since the last call, without the reads of held answers. */
    takeWrites: () => played.takeSent().filter(({ type }) => !type.endsWith('-req') || type.includes('impact')),
    // Lays the fields over FIRM itself, so fields from an earlier call are dropped unless passed
    // again.
    store: (fields: Partial<CommunityRecord>) => rerender(page(fields)),
    // Passes the features again along with the new state, so going offline doesn’t depend on them
    // being remembered.
    setOnline: (authed: boolean) => played.play({ connection: { features, authed } }),
  }
}
