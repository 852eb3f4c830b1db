import X from 'lucide-react/icons/x'
import { type ReactNode, useId, useState } from 'react'
import type { CallState } from '../../../domains/calls/index.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { UnreadBadge } from '../../../ground/ui/identity/index.ts'
import { PaneSeam, type Seam } from '../../../ground/ui/panes/index.ts'
import { OpeningContext } from '../../../widgets/thread/index.ts'
import { useCallView } from '../view.ts'
import { ChatPanel } from './ChatPanel.tsx'
import { PeoplePanel } from './PeoplePanel.tsx'
import styles from './SidePanel.module.css'

const ROOM = 'room'
const chatBeside = ({ callChat, usesRoomChat }: CallState) => {
  if (!callChat || usesRoomChat) return ROOM
  return callChat.kind === 'dm' ? callChat.userId : callChat.groupId
}

/** The chat changes with who is in the call. Whoever has written in another one may believe to be still there. */
function useOpening(): string | undefined {
  const { session, engine } = useCallView()
  const chat = useSelected(session.state, chatBeside)
  const [first] = useState(chat)
  const belongsToChat = useSelected(session.state, ({ callChat }) => callChat !== null)
  const hasWritten = useSelected(engine.room.chat, ({ messages }) => messages.some(({ self }) => self))
  if (chat !== ROOM) return chat === first ? undefined : 'Another chat is here now.'
  const isOther = belongsToChat || chat !== first
  return isOther && !hasWritten ? 'Everybody in this call reads this, and nobody else.' : undefined
}

const CallChat = ({ thread }: { thread: ReactNode }) => (
  <OpeningContext value={useOpening()}>{thread ?? <ChatPanel />}</OpeningContext>
)

export function SidePanel({ seam, thread, unread }: { seam: Seam; thread: ReactNode; unread: number }) {
  const { session, engine, minimized } = useCallView()
  const id = useId()
  const onPeople = useSelected(session.state, ({ callPanelTab }) => callPanelTab === 'people')
  const count = useSelected(engine.room.state, ({ participants }) => participants.size + 1)
  return (
    <aside id={id} aria-label="Side panel" className={styles.panel}>
      <PaneSeam api={seam} edge="start" label="Resize side panel" controls={id} host="[data-panel]" />
      <div className={styles.tabs}>
        <button type="button" className="tab" aria-pressed={!onPeople} onClick={() => session.setPanelTab('chat')}>
          Chat {onPeople && <UnreadBadge count={unread} />}
        </button>
        <button type="button" className="tab" aria-pressed={onPeople} onClick={() => session.setPanelTab('people')}>
          People {count}
        </button>
        <IconButton small icon={X} label="Close side panel" title="Close" onClick={engine.room.chat.get().toggleChat} />
      </div>
      <div className={styles.content}>{onPeople ? <PeoplePanel /> : !minimized && <CallChat thread={thread} />}</div>
    </aside>
  )
}
