import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { communityOf } from '../../../../shared/communities/test-records.ts'
import type { ClientFrame, InstalledBotRecord } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { type Played, playDomains } from '../../../app/test-domains.tsx'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { BotsPane } from './BotsPane.tsx'

const botId = '0a1b2c3d-0000-4000-8000-00000000abcd'
const INSTALL = { type: 'community-bot-install', communityId: 'yard', botId }

const yardWith = (bot: Partial<InstalledBotRecord>, mask: number = PERM.MANAGE_COMMUNITY) =>
  communityOf('yard', {
    channels: [
      { id: 'deck', name: 'deck' },
      { id: 'galley', kind: 'voice' },
    ],
    myPerms: { community: mask, channels: {} },
    bots: [{ botId, name: 'Tally', online: false, scoped: false, permissions: PERM.VIEW, ...bot }],
  })

function Pane() {
  const community = useCommunitiesApi((api) => api.communities.yard)
  return community && <BotsPane community={community} selfId="me" />
}

function openPane(community = yardWith({}), played?: Played) {
  const server = playDomains(played)
  server.hear({ type: 'community-list', communities: [community] })
  render(<Pane />, { wrapper: server.wrapper })
  server.takeSent()
  return server
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
const box = (name: string) => screen.getByRole<HTMLInputElement>('checkbox', { name })

test('a pasted link installs with the switches’ permissions, not its own', () => {
  const { takeSent } = openPane()
  const field = screen.getByRole<HTMLInputElement>('textbox')
  fireEvent.change(field, { target: { value: botId.slice(1) } })
  screen.getByText('That doesn’t look like a Palvorin bot link or id.')
  expect(button('Install').disabled).toBe(true)

  fireEvent.change(field, { target: { value: `palvorin://bot/${botId}?perms=4294967295` } })
  fireEvent.click(box('Send messages'))
  fireEvent.click(button('Install'))
  expect(takeSent()).toEqual([{ ...INSTALL, permissions: PERM.VIEW }])
  expect([field.value, box('Send messages').checked]).toEqual(['', true])
})

test('scope and permissions are saved apart, and new permissions replace the draft', () => {
  const { takeSent, hear } = openPane(yardWith({ scoped: true, channelIds: ['gone'] }))
  fireEvent.click(box('Send messages for Tally'))
  fireEvent.click(button('Change channel scope'))
  expect(button('Limit to these channels').disabled).toBe(true)
  fireEvent.click(screen.getByLabelText('#deck'))
  for (const name of ['Limit to these channels', 'Change channel scope', 'Allow every public channel', 'Save'])
    fireEvent.click(button(name))
  expect(takeSent()).toEqual([
    { ...INSTALL, permissions: PERM.VIEW, channelIds: ['deck'] },
    { ...INSTALL, permissions: PERM.VIEW, channelIds: [] },
    { ...INSTALL, permissions: PERM.VIEW | PERM.POST },
  ])

  hear({ type: 'community-upsert', community: yardWith({ permissions: PERM.ADD_REACTIONS }) })
  expect([box('Send messages for Tally').checked, screen.queryByText('Save')]).toEqual([false, null])
})

test('a scope save keeps an unanswered permission save, until that is discarded or overtaken', () => {
  const { takeSent, hear } = openPane()
  const maskSentWithScope = () => {
    takeSent()
    for (const name of ['Change channel scope', 'Allow every public channel']) fireEvent.click(button(name))
    return takeSent()
  }
  const saveWithoutReading = () => {
    fireEvent.click(box('Read messages for Tally'))
    fireEvent.click(button('Save'))
  }

  saveWithoutReading()
  expect(maskSentWithScope()).toMatchObject([{ permissions: 0 }])
  fireEvent.click(button('Discard'))
  expect(maskSentWithScope()).toMatchObject([{ permissions: PERM.VIEW }])
  saveWithoutReading()
  hear({ type: 'community-upsert', community: yardWith({ permissions: PERM.POST }) })
  expect(maskSentWithScope()).toMatchObject([{ permissions: PERM.POST }])
})

test('the echo of one right’s save takes back no other that was saved since', () => {
  const both = PERM.VIEW | PERM.POST | PERM.ADD_REACTIONS
  const expected = <Frame extends ClientFrame>(frame: Frame) => ({ ...frame, permissions: both })
  const { takeSent, hear } = openPane(yardWith({ permissions: both }), { communities: { expected } })
  hear({ type: 'community-upsert', community: yardWith({ permissions: PERM.VIEW | PERM.POST }) })
  expect(box('Add reactions for Tally').checked).toBe(true)
  fireEvent.click(box('Read the member list for Tally'))
  expect(takeSent()).toEqual([])
})

test('the second click of a double click removes no bot', () => {
  const { takeSent } = openPane()
  for (const detail of [1, 2]) fireEvent.click(button('Remove'), { detail })
  expect(takeSent()).toEqual([{ type: 'community-bot-uninstall', communityId: 'yard', botId }])
})

test('without the right to manage, nothing can be changed', () => {
  openPane(yardWith({}, PERM.VIEW))
  expect([screen.queryAllByRole('button'), box('Read messages for Tally').disabled]).toEqual([[], true])
})
