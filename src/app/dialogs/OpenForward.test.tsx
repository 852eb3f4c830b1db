/*
 * Drives OpenForward through a forward whose destination disappears midway. It picks a channel,
 * removes it from the community while the attachment is still being prepared, and then checks that
 * the person is told, nothing is sent and the dialog is not closed.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { PERM } from '../../../shared/permissions.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'
import { attachment, target } from '../../widgets/forwarding/test-forwards.ts'
import { playDomains } from '../test-domains.tsx'
import { OpenForward } from './OpenForward.tsx'

test('a channel that vanishes while the attachments are prepared gets nothing, and the dialog stays', async () => {
  const channels = [{ id: 'c', name: 'general', kind: 'text' }] as const
  // Viewing and posting rights for the whole community, with no exceptions per channel.
  const myPerms = { community: PERM.VIEW | PERM.POST, channels: {} }
  const yard = communityOf('y', { name: 'Yard', channels, myPerms })
  const server = playDomains({ communities: { communities: { y: yard } } })
  // Stands for both callbacks, so a single check covers reporting a post and closing.
  const finished = vi.fn()
  render(
    <ToastProvider>
      <OpenForward
        target={target('look', attachment('a'))}
        selfId="me"
        carries
        onPosted={finished}
        onClose={finished}
      />
    </ToastProvider>,
    { wrapper: server.wrapper },
  )

  // The channel goes before the attachment has been looked at.
  fireEvent.click(screen.getByRole('button', { name: 'general Yard' }))
  // The community itself stays and only its channel list empties, so the lookup by channel id is
  // what has to fail.
  server.play({ communities: { communities: { y: { ...yard, channels: [] } } } })

  // Waiting for the toast also makes sure that the posting step has been reached before the checks
  // for absence below.
  await screen.findAllByText("Couldn't forward — that channel is no longer available")
  expect(server.takeSent()).toEqual([])
  expect(finished).not.toHaveBeenCalled()
})
