/*
 * A small thread for tests, driven from outside through a store. Each change to the store redraws
 * it: the state is laid over defaults and handed to useThreadScaffold, whose drawn messages become
 * bubbles inside a ThreadShell. Message actions do nothing.
 */
import type { ComponentProps, ReactNode } from 'react'
import { Fragment } from 'react'
import { computeClusters, messageClusterItem } from '../../ground/chat/clusters.ts'
import { type Store, useStore } from '../../ground/state/store.ts'
import { MessageBubble } from '../messages/index.ts'
import type { ThreadHistory } from './scroll/use-drawn-history.ts'
import { DayDivider, ThreadShell } from './ThreadShell.tsx'
import { type ThreadScaffold, useThreadScaffold } from './use-thread-scaffold.ts'

/**
 * Scaffold options and history fields lie side by side in one flat object, and only `messages` is
 * required.
 */
export type TestThreadState = Partial<Omit<Parameters<typeof useThreadScaffold>[0], 'history'>> &
  Partial<ThreadHistory> &
  Pick<ThreadHistory, 'messages'>

const nothing = () => {}
const resolveAuthor = (name: string) => ({ name, isBot: false })
/**
 * Kept outside the component so that the handlers are the same functions on every render.
 */
const ACTIONS = { onEdit: nothing, onDelete: nothing, onReact: nothing }

interface TestThreadProps extends Partial<Pick<ComponentProps<typeof ThreadShell>, 'composer'>> {
  state: Store<TestThreadState>
  /** Draws the header, and lets the test reach the scaffold. */
  header?(t: ThreadScaffold): ReactNode
}

/** The least that a kind of thread has to write. */
export function TestThread({ state, header, composer }: TestThreadProps) {
  const given = useStore(state)
  // `given` is spread after the defaults, here and in `history`, so whatever a test sets wins,
  // even `ready` or an explicit undefined. Without an override the thread is ready once it holds a
  // message.
  const t = useThreadScaffold({
    selfId: 'me',
    conversationRef: 'dm:ada',
    draftKey: 'test',
    draftInMemory: true,
    ready: given.messages.length > 0,
    resolveAuthor,
    onSend: nothing,
    ...given,
    history: { hasMore: false, hasMoreNewer: false, onLoadOlder: nothing, onLoadNewer: nothing, ...given },
  })
  // Built from the drawn messages, not all the held ones, so that each cluster's index matches its
  // row below. The label only decides whether a divider appears; its text is fixed.
  const clusters = computeClusters(t.drawn.messages.map(messageClusterItem), 0)
  return (
    <ThreadShell
      t={t}
      className=""
      label="Thread"
      searchPlaceholder=""
      emptyState={null}
      typingText=""
      header={header?.(t)}
      composer={composer}
    >
      {t.drawn.messages.map((m, index) => (
        <Fragment key={m.id}>
          {clusters[index]?.dividerLabel && <DayDivider label="That day" />}
          {m.id === given.marker?.id && <p className="unread-divider">New</p>}
          <MessageBubble
            {...t.row(m)}
            {...ACTIONS}
            senderName={m.fromUserId}
            startsGroup={clusters[index]?.startsGroup ?? true}
          />
        </Fragment>
      ))}
    </ThreadShell>
  )
}
