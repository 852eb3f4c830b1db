// Direct-only cards in each of their states, and the field that opens the crop dialog.
import '../../../src/ground/design/index.css'
import { createRoot } from 'react-dom/client'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { FriendsContext, useFriendSync } from '../../../src/domains/friends/index.ts'
import { type DirectView, type MediaClient, MediaProvider } from '../../../src/domains/media/index.ts'
import { idleMediaClient } from '../../../src/domains/media/test-client.ts'
import { ToastProvider } from '../../../src/ground/ui/feedback/index.ts'
import { Avatar } from '../../../src/ground/ui/identity/index.ts'
import { MediaAlbum } from '../../../src/widgets/attachments/index.ts'
import { PictureField } from '../../../src/widgets/people/index.ts'

const SAMPLES: [AttachmentDescriptor['kind'], string, Partial<DirectView>][] = [
  ['image', '', {}],
  ['video', '', { state: 'waiting' }],
  ['file', '', { state: 'waiting', pausedAt: 0.4 }],
  ['file', `${'W'.repeat(64)}.zip`, { state: 'sending', progress: 0.42, eta: 170 }],
  ['voice', '', { state: 'waiting', failed: true, retryAt: Date.now() + 300_000, pausedAt: 0.6 }],
  ['file', 'جدول المد والجزر.xlsx', { state: 'waiting', failed: true, failReason: 'left', pausedAt: 0.2 }],
  ['videonote', '', { state: 'unservable' }],
  ['file', 'own.pdf', { state: 'delivered', serving: 0.3, servingEta: 20 }],
]

const media: MediaClient = {
  ...idleMediaClient(),
  hasLocal: async () => false,
  hasLocalFile: async () => false,
  directView: (mediaId) => ({ progress: null, ...SAMPLES[Number(mediaId)]?.[2] }),
}

const Cards = () =>
  SAMPLES.map(([kind, name], at) => ({ mediaId: `${at}`, kind, name })).map((item) => (
    <MediaAlbum
      key={item.mediaId}
      attachments={[{ ...item, mime: 'image/webp', bytes: 734_000_000, sha256: '', retention: 'direct' }]}
      senderId={item.name === 'own.pdf' ? 'me' : 'ilvo'}
      senderName="Ilvo"
      selfId="me"
      conversationRef="dm:ilvo"
    />
  ))

const refuse = () => Promise.reject(new Error('Avatar upload failed.'))

function Page() {
  const friends = useFriendSync({ send: () => false })
  return (
    <FriendsContext value={friends.api}>
      <MediaProvider value={media}>
        <main style={{ display: 'flex', flexWrap: 'wrap', alignContent: 'start', columnGap: 16, padding: 16 }}>
          <Cards />
          <PictureField
            title="Crop your profile picture"
            confirmLabel="Save picture"
            hasPicture
            upload={refuse}
            onRemove={() => {}}
          >
            <Avatar name="Ilvo" size={72} />
          </PictureField>
        </main>
      </MediaProvider>
    </FriendsContext>
  )
}

createRoot(document.getElementById('root') ?? document.body).render(
  <ToastProvider>
    <Page />
  </ToastProvider>,
)
