/*
 * Tests what the overview form does with records that arrive while own saves are unanswered or
 * newer text is in the field. `hear` puts each record into the communities domain, and `Pane`
 * reads it from there, as the real page would receive it.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import type { ClientFrame } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { CommunityOverviewSection } from './CommunityOverviewSection.tsx'

const yardCalled = (name: string) =>
  communityOf('yard', { name, myPerms: { community: PERM.MANAGE_COMMUNITY, channels: {} } })

/**
 * Renders nothing while the domain holds no such community, so the first record has to arrive
 * before the test looks for the field.
 */
function Pane() {
  const community = useCommunitiesApi((api) => api.communities.yard)
  return community && <CommunityOverviewSection community={community} selfId="me" onDeleted={() => {}} />
}

test('an echo of one’s own save takes away nothing that was saved or typed since', () => {
  // `expected` reads this object at each call, so assigning `lastSaved.name` changes what the
  // domain gives as the outcome of own saves.
  const lastSaved = { name: 'Yard' }
  const expected = <Frame extends ClientFrame>(frame: Frame) => ({ ...frame, ...lastSaved })
  const { hear, takeSent, wrapper } = playDomains({ communities: { expected } })
  const arrive = (name: string) => hear({ type: 'community-upsert', community: yardCalled(name) })
  arrive('Yard')
  render(<Pane />, { wrapper })
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Community name' })
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  for (const name of ['Dock', 'Quay']) {
    type(name)
    fireEvent.click(screen.getByRole('button', { name: 'Save' }))
    lastSaved.name = name
  }
  takeSent()

  // The echo of the first save comes in after the second save, and the field must not fall back
  // from Quay to Dock.
  arrive('Dock')
  expect(field.value).toBe('Quay')
  fireEvent.click(screen.getByRole('checkbox', { name: /Reactions/ }))
  expect(takeSent()).toEqual([])
  type('Quay 7')
  arrive('Quay')
  expect(field.value).toBe('Quay 7')
  // Pier differs from what the form noted as saved, so it counts as news from the server and
  // replaces even the typed text.
  lastSaved.name = 'Pier'
  arrive('Pier')
  expect(field.value).toBe('Pier')
})
