/*
 * Follows one direct picture from waiting, through Get, to its place in the ordinary album. Server
 * frames are played in with `hear`, sent ones are read with `takeSent`, and `hasLocal` plays the
 * device's store.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { playDomains } from '../../../app/test-domains.tsx'
import { MediaProvider } from '../../../domains/media/index.ts'
import { idleMediaClient } from '../../../domains/media/test-client.ts'
import { DirectMediaAlbum } from './DirectMediaAlbum.tsx'

test('a picture that wouldn’t come by itself offers Get, and moves into the album once it is here', async () => {
  const { wrapper, domains, hear, takeSent } = playDomains()
  const hasLocal = vi.fn(async () => false)
  // Later spreads win: the real direct domain covers the idle client, and the two played methods
  // cover both.
  const media = { ...idleMediaClient(), ...domains.direct.get(), hasLocal, directName: () => 'harbour.webp' }
  render(
    <MediaProvider value={media}>
      <DirectMediaAlbum
        attachments={[
          { mediaId: 'm', kind: 'image', mime: 'image/webp', name: '', bytes: 9, sha256: '', retention: 'direct' },
        ]}
        {...{ senderId: 'ada', senderName: 'Ada', selfId: 'me', conversationRef: 'dm:ada' }}
        renderLocal={([item]) => <p>here: {item?.name}</p>}
      />
    </MediaProvider>,
    { wrapper },
  )
  hear({ type: 'media-direct-state', mediaId: 'm', state: 'waiting' })
  const get = await screen.findByRole('button', { name: 'harbour.webp, sent directly. Get it from Ada' })
  act(() => get.click())
  expect(takeSent()).toContainEqual({ type: 'media-direct-want', conversationRef: 'dm:ada', mediaId: 'm' })

  // This step is needed, as "received" is announced only for an item that was being sent.
  hear({ type: 'media-direct-state', mediaId: 'm', state: 'sending' })
  // The store must have the picture before `delivered` is heard, because that frame sets off the
  // check.
  hasLocal.mockResolvedValue(true)
  hear({ type: 'media-direct-state', mediaId: 'm', state: 'delivered' })
  await screen.findByText('here: harbour.webp')
  // The empty `name` is filled from `directName` in the announcement too.
  expect([screen.getByRole('status').textContent, screen.queryByRole('button')]).toEqual([
    'harbour.webp received',
    null,
  ])
})
