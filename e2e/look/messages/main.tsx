// Every kind of message row. The address picks the section: index.html#awkward
import '../../../src/ground/design/index.css'
import '../kit/gallery.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import {
  MessageBubble,
  type MessageBubbleProps,
  type RowMessage,
  SeenByRow,
} from '../../../src/widgets/messages/index.ts'

/**
 * The name doubles as the user id. The message and props hold just what differs from the defaults
 * in drawRow.
 */
type Sample = [name: string, message: Partial<RowMessage>, props?: Partial<MessageBubbleProps>]

/**
 * Besides being long, this is the one name that resolveAuthor in drawRow reports as a bot.
 */
const LONG_NAME = 'Maximiliana Wolfeschlegelsteinhausen-Bergerdorff von Hohenzoller'
const ARABIC = 'عبد الرحمن بن خالد'
const SURVEY = 'The survey came back and the keel bolts are **fine**, all twelve of them. '
/**
 * For a row that follows another by the same sender: it overrides the startsGroup that drawRow
 * sets.
 */
const CONT = { startsGroup: false }
const act = () => {}
/**
 * The first reaction is from Mirel, who is selfId in drawRow, and the others are from u1, u2 and
 * so on. Two hearts and a flame thus give one heart from Mirel, one from u1 and the flame from u2.
 * Spreading a string into the arguments splits it by code point, so it suits only emoji of a
 * single code point; the red heart here has two and is passed as a whole string.
 */
const reactions = (...emoji: string[]) =>
  emoji.map((emoji, index) => ({ emoji, userId: index ? `u${index}` : 'Mirel' }))
const tide = (userId: string, value: string) => ({ userId, command: 'tide', options: [{ name: 'port', value }] })

/**
 * The keys are the section names used in the address. The look test finds rows by words such as
 * "Crane is booked" or "all twelve", and its hover throws if two rows match. That is why the
 * quoted "The survey came back" has to stop short of "all twelve": a reworded body can break a
 * press there.
 */
const SECTIONS: Record<string, Sample[]> = {
  kinds: [
    ['Ilvo', { body: SURVEY, pinnedAt: 1, reactions: reactions('❤️', '❤️', '🔥') }],
    ['Ilvo', { body: 'Launch is on Thursday.', pinnedAt: 1, editedAt: 1 }, CONT],
    ['Mirel', { body: 'That’s a relief.', replyTo: { id: 'q', fromUserId: 'Ilvo', body: 'The survey came back' } }],
    ['Mirel', { body: 'It begins like this, and', fullLen: 20_000 }, CONT],
    [
      'Saskia',
      {
        body: 'Bring the bunting, @Mirel',
        mentions: [{ userId: 'Mirel', name: 'Mirel' }],
        ai: { tokenName: 'Scribe' },
      },
    ],
    [
      'Teun',
      {
        body: 'Crane is booked for eight.',
        forwardedFrom: { authorName: 'Noor', sourceKind: 'channel', sourceName: 'harbour', droppedAttachments: 2 },
      },
      { canModerate: true, onBanAuthor: act },
    ],
    [
      'Tides',
      { body: 'High water at 08:40', fromKind: 'bot', interaction: tide('Mirel', 'Den Helder') },
      { privateReply: true, onDismissPrivate: act },
    ],
    ['Kit', { body: 'Hidden' }, { blocked: true }],
    ['Noor', { body: 'A match', replyTo: { id: 'q', deleted: true } }, { searchCls: 'search-match' }],
    ['Noor', { body: 'The current match' }, { ...CONT, searchCls: 'search-match search-active' }],
    [
      'Mirel',
      { body: 'Who has the key?' },
      { pending: true, failure: 'timeout', onRetryFailed: act, onDiscardFailed: act },
    ],
    ['Mirel', { body: 'Never mind.' }, { pending: true, slowSend: true }],
    ['Mirel', { body: 'Found it.' }, { ...CONT, pending: true }],
  ],
  awkward: [
    [
      LONG_NAME,
      {
        body: SURVEY.repeat(2),
        fromKind: 'bot',
        pinnedAt: 1,
        ai: { tokenName: LONG_NAME },
        forwardedFrom: {
          authorName: LONG_NAME,
          authorKind: 'bot',
          sourceKind: 'group',
          sourceName: LONG_NAME,
          droppedAttachments: 1,
        },
        interaction: tide(LONG_NAME, SURVEY),
        replyTo: { id: 'q', fromUserId: LONG_NAME, body: SURVEY.repeat(3) },
        reactions: reactions(...'😂🎉👏😮🔥😢🦄⛵🍞🎲🐙🌊🧭🔧🪝🍋🍇🔔'),
      },
    ],
    [
      ARABIC,
      {
        body: 'مرحبا بالعالم، هذه مفاجأة لك!',
        editedAt: 1,
        forwardedFrom: { authorName: ARABIC, sourceKind: 'dm' },
        replyTo: { id: 'q', fromUserId: '李小龙', body: '龙骨螺栓都很好，一共十二个。' },
      },
    ],
    ['Ilvo', { body: '🎲', dice: { kind: 'die', value: 5 }, reactions: reactions('🎉') }, { canReact: false }],
    ['', { secret: { notice: 'This message was changed on its way.', red: true } }],
    [
      'Ilvo',
      {
        body: 'Only between us.',
        secret: {
          forwardClaim: { label: 'Forwarded from Noor', tip: 'As the sender says' },
          replyMissing: 'The original isn’t on this device',
          notes: ['Sent from a device that you haven’t seen before.'],
        },
      },
    ],
    [
      'Mirel',
      { body: 'x'.repeat(150) },
      { pending: true, failure: 'secret-held', senderName: LONG_NAME, onDiscardFailed: act },
    ],
    ['Mirel', { body: 'It begins', fullLen: 9000 }, { editing: true, fullStatus: 'failed' }],
  ],
}

/**
 * Equal names give equal ids, so a name stands for the same person wherever it appears.
 */
const person = (name: string) => ({ userId: name, displayName: name, discriminator: '2070' })

/**
 * Lays a sample over a plain row. The message is spread last into m and the props come after the
 * other attributes, so a sample wins over any default, such as startsGroup or searchCls. Times
 * start from a fixed number and not from the clock, and rise by a minute per row: index 3 gets
 * 30_000_000 + 180_000 = 30_180_000.
 */
const drawRow = ([name, message, props]: Sample, index: number) => (
  <MessageBubble
    key={index}
    m={{ id: `m${index}`, fromUserId: name, body: '', ts: 30_000_000 + index * 60_000, ...message }}
    selfId="Mirel"
    searchCls=""
    sender={person(name)}
    senderName={name}
    startsGroup
    conversationRef="group:crew"
    resolveAuthor={(name) => ({ name, isBot: name === LONG_NAME })}
    {...{ onEdit: act, onDelete: act, onReact: act, onReply: act, onPin: act, onOpenProfile: act, onStopAi: act }}
    {...props}
  />
)

/**
 * Drops the leading #, so #awkward gives awkward. It is read once, on load: a later change of the
 * hash alone draws nothing new.
 */
const section = location.hash.slice(1)
const samples = SECTIONS[section]
const root = document.getElementById('root')
// A mistyped section fails here, loudly, instead of leaving a blank page to be photographed.
if (!root || !samples) throw new Error('The gallery has no such section')
// Spreading the letters A to J makes ten people for the row below the samples.
createRoot(root).render(
  <StrictMode>
    <main data-section={section} style={{ marginLeft: 360 }}>
      <div className="sheet" style={{ display: 'block', padding: '0 0 16px', container: 'main / inline-size' }}>
        {samples.map(drawRow)}
        <SeenByRow members={[...'ABCDEFGHIJ'].map(person)} />
      </div>
    </main>
  </StrictMode>,
)
