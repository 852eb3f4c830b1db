// The composer's tray in each of its states, and the storage pane with a well-filled server.
import '../../../src/ground/design/index.css'
import { createRoot } from 'react-dom/client'
import { DAY_MS } from '../../../shared/days.ts'
import type { MediaUsage, TrayItem } from '../../../src/domains/media/index.ts'
import { testPicture } from '../../../src/domains/media/prepare/test-files.ts'
import { prepareNote } from '../../../src/domains/media/transport/prepare.ts'
import { ConnectionContext } from '../../../src/ground/gateway/connection-context.ts'
import { CONNECTED } from '../../../src/ground/gateway/test-connected.ts'
import { constant } from '../../../src/ground/state/source.ts'
import { ConfirmProvider } from '../../../src/ground/ui/feedback/index.ts'
import { ChatMediaSettingsSection } from '../../../src/screens/settings/panes/storage/ChatMediaSettingsSection.tsx'
import { MessageComposer } from '../../../src/widgets/composer/index.ts'
import type { ComposerMedia } from '../../../src/widgets/composer/tray/types.ts'

const MB = 2 ** 20
const nothing = () => {}
const previewUrl = URL.createObjectURL(await testPicture(300, 200))
const prepared = await prepareNote({ kind: 'voice', mime: 'audio/webm', bytes: Uint8Array.of(1), durationMs: 83_000 })

const item = (kind: TrayItem['kind'], name: string, fields: Partial<TrayItem> = {}): TrayItem => ({
  id: name,
  kind,
  name,
  previewUrl: '',
  status: 'ready',
  ...fields,
})

const MIXED = [
  item('image', 'harbour.webp', { previewUrl }),
  item('video', 'tide.mp4', { previewUrl }),
  item('image', 'slow.jpg', { status: 'preparing' }),
  item('image', 'broken.png', { status: 'error' }),
  item('video', 'blank.webm'),
  item('file', `${'W'.repeat(64)}.pdf`, { bytes: 3.4 * MB }),
  item('file', 'جدول المد والجزر لشهر ديسمبر في الميناء.xlsx', { bytes: 18_000, status: 'preparing' }),
  item('voice', 'Voice message.webm', { prepared }),
  item('videonote', 'Video message.webm', { prepared }),
]

function Sample({ text = '', ...media }: Partial<ComposerMedia> & { text?: string }) {
  return (
    <MessageComposer
      value={text}
      onChange={nothing}
      onSubmit={nothing}
      placeholder="Message Ilvo"
      attach={{ onFiles: nothing, disabled: media.sending }}
      media={{ pending: [], onRemove: nothing, onCancelSend: nothing, sending: false, progress: null, ...media }}
    />
  )
}

const Trays = () => (
  <>
    <Sample
      pending={MIXED}
      retention={{ value: '1d', options: ['30d', '1d', 'direct'], onChange: nothing, forcedDirect: false }}
    />
    <Sample
      pending={[item('file', '航海日志.iso', { bytes: 900 * MB })]}
      retention={{ value: 'direct', options: ['direct'], onChange: nothing, forcedDirect: true }}
    />
    <Sample text="The pictures from Thursday" sending progress={0.46} />
  </>
)

const USAGE: MediaUsage = {
  usedBytes: 412 * MB,
  quotaBytes: 1024 * MB,
  items: ['dm:a', 'group:g', 'chan:c'].map((conversationRef, at) => ({
    mediaId: conversationRef,
    conversationRef,
    bytes: (200 * MB) / (at + 1),
    createdAt: Date.now() - at * DAY_MS,
    serverUntil: Date.now() + (30 - at) * DAY_MS,
    retention: '30d',
  })),
}

const CHAT_MEDIA = {
  enabled: true,
  tiersEnabled: true,
  directEnabled: true,
  autoDownloadFromFriends: true,
  autoCleanupDays: 30,
  defaultRetention: '30d',
  setAutoDownload: nothing,
  setAutoCleanupDays: nothing,
  setDefaultRetention: nothing,
  requestUsage: async () => USAGE,
  removeServerCopy: async () => null,
} as const

const Storage = () => (
  <ConnectionContext value={constant(CONNECTED)}>
    <ChatMediaSettingsSection chatMedia={CHAT_MEDIA} />
  </ConnectionContext>
)

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root')
createRoot(root).render(
  <ConfirmProvider>
    <main
      style={{
        display: 'grid',
        gridTemplateColumns: 'minmax(0, 720px)',
        alignContent: 'start',
        gap: 12,
        height: '100vh',
        overflow: 'auto',
        padding: 16,
        background: 'var(--sheet)',
      }}
    >
      {location.hash === '#storage' ? <Storage /> : <Trays />}
    </main>
  </ConfirmProvider>,
)
