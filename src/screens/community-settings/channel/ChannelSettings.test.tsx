import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { type ChannelRecord, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { guardPresses } from '../../../ground/ui/controls/index.ts'
import { ChannelSettings } from './ChannelSettings.tsx'

const DECK = { communityId: 'yard', channelId: 'deck' }
const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label)
const type = (label: string, value: string) => fireEvent.change(field(label), { target: { value } })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

const yardWith = (deck: Partial<ChannelRecord>) =>
  communityOf('yard', {
    channels: [
      { id: 'deck', ...deck },
      { id: 'galley', kind: 'voice' },
    ],
    myPerms: { community: PERM.MANAGE_CHANNELS, channels: {} },
  })

function DeckSettings({ onClose }: { onClose(): void }) {
  const yard = useCommunitiesApi((api) => api.communities.yard)
  const deck = yard?.channels.find(({ id }) => id === 'deck')
  return yard && deck && <ChannelSettings community={yard} channel={deck} onClose={onClose} onDeleted={onClose} />
}

function openDialog(deck: Partial<ChannelRecord> = {}) {
  const { wrapper, hear, takeSent } = playDomains({ connection: { features: { aiSettings: true } } })
  const onClose = vi.fn()
  hear({ type: 'community-list', communities: [yardWith(deck)] })
  render(<DeckSettings onClose={onClose} />, { wrapper })
  takeSent()
  const change = (fields: Partial<ChannelRecord>) => hear({ type: 'community-upsert', community: yardWith(fields) })
  return { change, takeSent, onClose }
}

test('someone else’s change refreshes the untouched field only, and isn’t sent back', () => {
  const { change, takeSent, onClose } = openDialog()
  type('Topic', 'Mine')
  change({ name: 'bridge', topic: 'Theirs' })
  expect([field('Channel name').value, field('Topic').value]).toEqual(['bridge', 'Mine'])
  press('Save changes')
  expect(takeSent()).toEqual([{ type: 'channel-update', ...DECK, topic: 'Mine' }])
  expect(onClose).toHaveBeenCalledOnce()
})

test.each(['', ' deck '])('the name "%s" is no change', (name) => {
  const { takeSent } = openDialog()
  type('Channel name', name)
  press('Save changes')
  expect(takeSent()).toEqual([])
})

test('the last text channel stays, and its AI switch waits for the server', () => {
  const { takeSent } = openDialog()
  screen.getByText('A community needs at least one text channel.')
  press('Delete channel')
  expect(screen.queryByText('Cancel')).toBeNull()
  fireEvent.click(screen.getByRole('checkbox'))
  expect(takeSent()).toEqual([{ type: 'channel-ai-set', ...DECK, allow: true }])
  screen.getByRole('checkbox', { checked: false })
})

test('deleting asks first, with the focus on the safe answer, and a double click is no answer', () => {
  guardPresses()
  const { takeSent } = openDialog({ kind: 'voice' })
  fireEvent.mouseDown(screen.getByRole('button', { name: 'Delete channel' }))
  press('Delete channel')
  expect(document.activeElement?.textContent).toBe('Cancel')
  fireEvent.click(screen.getByRole('button', { name: 'Delete channel' }), { detail: 2 })
  expect(takeSent()).toEqual([])
  press('Delete channel')
  expect(takeSent()).toEqual([{ type: 'channel-delete', ...DECK }])
})
