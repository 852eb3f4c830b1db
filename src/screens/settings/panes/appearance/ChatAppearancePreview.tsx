import type { ChatMessage } from '../../../../../shared/frames/index.ts'
import { chatStyleOf } from '../../../../domains/appearance/index.ts'
import type { ChatAppearance } from '../../../../ground/prefs/index.ts'
import { styleVariables } from '../../../../ground/ui/controls/index.ts'
import { MessageBubble, type MessageSender } from '../../../../widgets/messages/index.ts'
import styles from './Appearance.module.css'

const YOU: MessageSender = { userId: 'preview-you', displayName: 'You', avatarAccent: 'violet' }
const ILVO: MessageSender = {
  userId: 'preview-ilvo',
  displayName: 'Ilvo',
  discriminator: '4821',
  avatarAccent: 'violet',
}

const STARTED_AT = 1_717_800_000_000

const line = (sender: MessageSender, seconds: number, body: string, extra?: Partial<ChatMessage>) => ({
  sender,
  m: { id: `preview-${seconds}`, fromUserId: sender.userId, ts: STARTED_AT + seconds * 1000, body, ...extra },
})

const SAMPLE = [
  line(ILVO, 0, 'Did the paint arrive?'),
  line(YOU, 60, 'This morning, both tins.', { reactions: [{ emoji: '🔥', userId: ILVO.userId }] }),
  line(YOU, 90, 'I put them by the boiler.'),
  line(ILVO, 120, '@You good thinking 👏', { mentions: [{ userId: YOU.userId, name: YOU.displayName }] }),
]

const ignore = () => {}

/** A sample conversation in the real message rows, as a picture: nothing in it takes the pointer or the focus. */
export function ChatAppearancePreview({ prefs }: { prefs: ChatAppearance }) {
  const { attributes, variables } = chatStyleOf(prefs)
  return (
    <div
      role="img"
      aria-label="Preview of the chat appearance"
      className={styles.preview}
      style={styleVariables(variables)}
      {...attributes}
    >
      <div className={styles.column} inert>
        {SAMPLE.map(({ m, sender }, place) => (
          <MessageBubble
            key={m.id}
            m={m}
            selfId={YOU.userId}
            sender={sender}
            senderName={sender.displayName}
            startsGroup={sender !== SAMPLE[place - 1]?.sender}
            searchCls=""
            onEdit={ignore}
            onDelete={ignore}
            onReact={ignore}
          />
        ))}
      </div>
    </div>
  )
}
