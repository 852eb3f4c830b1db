import X from 'lucide-react/icons/x'
import { type ReactNode, useEffect, useId } from 'react'
import type { CallChat } from '../../../domains/calls/index.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { useStore } from '../../../ground/state/store.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { UnreadBadge } from '../../../ground/ui/identity/index.ts'
import { PaneSeam, type Seam } from '../../../ground/ui/panes/index.ts'
import { OpeningContext } from '../../../widgets/thread/index.ts'
import { useCallView } from '../view.ts'
import { ChatPanel } from './ChatPanel.tsx'
import { PeoplePanel } from './PeoplePanel.tsx'
import styles from './SidePanel.module.css'

const ROOM = 'room'

const keyOf = (chat: CallChat | null) => (chat?.kind === 'dm' ? chat.userId : (chat?.groupId ?? ROOM))

/** The chat changes with who is in the call. Whoever has last seen another one may believe to be still there. */
function useOpening() {
  const { session, knownChat } = useCallView()
  const own = useSelected(session.state, ({ callChat }) => keyOf(callChat))
  const shown = useSelected(session.state, ({ usesRoomChat }) => usesRoomChat) ? ROOM : own
  const known = useStore(knownChat) ?? own
  useEffect(() => knownChat.set(known), [knownChat, known])
  if (shown === known) return undefined
  const news = shown === ROOM ? 'Everybody in this call reads this, and nobody else.' : 'Another chat is here now.'
  return { news, onKnown: () => knownChat.set(shown) }
}

const ChatBeside = ({ thread }: { thread: ReactNode }) => (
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
      <div className={styles.content}>{onPeople ? <PeoplePanel /> : !minimized && <ChatBeside thread={thread} />}</div>
    </aside>
  )
}
