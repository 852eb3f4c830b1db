// Every view of an attachment. The address picks the section: index.html#cards
import '../../../src/ground/design/index.css'
import Images from 'lucide-react/icons/images'
import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import type { AttachmentDescriptor } from '../../../shared/frames/index.ts'
import { MediaProvider, MediaSyncContext, type RecordedNote } from '../../../src/domains/media/index.ts'
import { offlineMediaFace } from '../../../src/domains/media/test-client.ts'
import { constant } from '../../../src/ground/state/source.ts'
import { MediaAlbum } from '../../../src/widgets/attachments/index.ts'
import { MessageComposer } from '../../../src/widgets/composer/index.ts'
import { HeaderPanel } from '../../../src/widgets/thread/header/HeaderPanel.tsx'
import { MediaGalleryPanel } from '../../../src/widgets/thread/header/MediaGalleryPanel.tsx'
import { FILE, media, sample, VIDEO, VIDEO_NOTE, VOICE } from './samples.ts'

type Message = AttachmentDescriptor[]

const ARABIC = 'جدول المد والجزر لميناء الإسكندرية في شهر ديسمبر مع ملاحظات الربان.xlsx'
const MISSES = [
  'retry',
  'failed',
  'expired',
  'requested',
  'need-key',
  'key-unavailable',
  'deleted',
  'not-allowed',
] as const
const FATES = ['stored', undefined, 0.42, 'failed', 'need-key', 'expired'] as const
const album = (count: number) => Array.from({ length: count }, () => sample('stored', { w: 600, h: 400 }))

const Messages = ({ all }: { all: Message[] }) => (
  <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'start', gap: '4px 16px' }}>
    {all.map((attachments) => (
      <div key={attachments[0]?.mediaId} style={{ maxWidth: '100%' }}>
        <MediaAlbum
          attachments={attachments}
          senderId="ann"
          senderName="Ann"
          selfId="ben"
          conversationRef="dm:ann"
          messageId="m"
        />
      </div>
    ))}
  </div>
)

function Recorder() {
  const [sent, setSent] = useState<Message[]>([])
  const receive = ({ bytes, ...note }: RecordedNote) =>
    setSent([...sent, [sample('stored', note, new Blob([bytes.slice()]))]])
  const notes = { voice: true, video: true, onSend: receive, onKeep: receive, onError: console.error }
  return (
    <div
      style={{
        display: 'grid',
        gridTemplateColumns: '100%',
        alignContent: 'end',
        gap: 12,
        height: 'calc(100vh - 72px)',
      }}
    >
      <Messages all={sent} />
      <MessageComposer value="" onChange={() => {}} onSubmit={() => {}} placeholder="Message Ann" notes={notes} />
    </div>
  )
}

function gallery() {
  const items = [album(4), [sample(undefined), sample('expired'), ...album(2)], album(5)].map((attachments, at) => ({
    messageId: `m${at}`,
    fromUserId: 'ann',
    ts: Date.UTC(2026, 5 - at, 10),
    attachments,
  }))
  const requestMediaHistory = async (_ref: string, before?: number) => (before ? null : { items, hasMore: true })
  return (
    <MediaSyncContext value={constant({ ...offlineMediaFace(), requestMediaHistory })}>
      <HeaderPanel icon={Images} title="Media" label="Media gallery">
        {() => <MediaGalleryPanel conversationRef="dm:ann" onJump={() => {}} />}
      </HeaderPanel>
    </MediaSyncContext>
  )
}

const SECTIONS: Record<string, () => React.ReactNode> = {
  albums: () => <Messages all={[1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map(album)} />,
  pictures: () => (
    <Messages
      all={[
        [sample(undefined), ...MISSES.map((fate) => sample(fate))],
        [sample('stored', { w: 300, h: 600 })],
        [sample('expired', { w: 16, h: 16 })],
        [sample('failed', { w: 200, h: 200, blurhash: undefined })],
        [sample('stored', { w: 1600, h: 400 }), sample('stored', FILE)],
      ]}
    />
  ),
  cards: () => (
    <Messages
      all={[
        [
          ...FATES.map((fate) => sample(fate, FILE)),
          sample('stored', { ...FILE, name: ARABIC }),
          sample(undefined, { ...FILE, name: `${'W'.repeat(120)}.zip` }),
          sample(undefined, { kind: 'unknown', name: '' }),
        ],
        [...FATES.map((fate) => sample(fate, VOICE)), sample('stored', { ...VOICE, waveform: undefined })],
        ...FATES.map((fate) => [sample(fate, { ...VIDEO, w: 320, h: 180 })]),
        [sample('stored', { ...VIDEO, name: ARABIC, w: 100, h: 800 })],
        ...FATES.map((fate) => [sample(fate, VIDEO_NOTE)]),
      ]}
    />
  ),
  gallery,
  recorder: () => <Recorder />,
}

const section = location.hash.slice(1)
const draw = SECTIONS[section]
const root = document.getElementById('root')
if (!root || !draw) throw new Error('The gallery has no such section')
createRoot(root).render(
  <StrictMode>
    <MediaProvider value={media.client}>
      <main data-section={section}>
        <div
          className="sheet"
          style={{
            display: 'block',
            background: 'var(--sheet)',
            height: '100vh',
            overflow: 'auto',
            padding: '44px 16px 16px',
          }}
        >
          {draw()}
        </div>
      </main>
    </MediaProvider>
  </StrictMode>,
)
