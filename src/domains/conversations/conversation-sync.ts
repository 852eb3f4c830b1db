import type { ClientFrame, ConversationMute, ServerFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { reconciled } from '../../ground/chat/identity.ts'
import type { Setting } from '../../ground/gateway/revision.ts'
import { createStore } from '../../ground/state/store.ts'
import type { ConversationActions, ConversationSyncOptions, ConversationsState } from './types.ts'

const NO_LIST: ConversationsState = { conversationList: null, untold: new Set() }

/** The server's list of open conversations, hiding and muting. `options` is called again at every use. */
export function createConversationSync(options: () => ConversationSyncOptions) {
  const state = createStore(NO_LIST)
  /** What was opened or closed here without a connection since the last list. */
  let untold = new Set<string>()
  const mutes = new Map<string, ConversationMute>()
  /** Whether this connection has sent the mutes. */
  let isListed = false

  function setHidden(convoId: string, hidden: boolean) {
    if (!options().send({ type: 'conversation-hide', convoId, hidden })) untold.add(convoId)
  }

  const actions: ConversationActions = {
    hideConvo: (convoId) => setHidden(convoId, true),
    unhideConvo: (convoId) => setHidden(convoId, false),
    setConvoMute: (convoId, mutedUntil) => options().send({ type: 'conversation-mute', convoId, mutedUntil }),
  }

  function muteSetting(frame: ClientFrame): Setting | undefined {
    if (frame.type !== 'conversation-mute') return undefined
    const { mutedUntil = 0, setAt } = mutes.get(frame.convoId) ?? {}
    return {
      key: `mute ${frame.convoId}`,
      sets: { mutedUntil: frame.mutedUntil },
      held: { mutedUntil, setAt },
      isFresh: isListed,
      labelOf: () => 'Mute',
    }
  }

  function handle(frame: ServerFrame) {
    if (frame.type === 'auth-ok') isListed = false
    if (frame.type === 'conversation-list') {
      const held = state.get().conversationList ?? undefined
      const conversationList = reconciled(held, frame.conversations, ({ kind, id }) => `${kind}:${id}`)
      // Always a new list: the same one as before may still differ from what this device has opened or closed since.
      state.set({ conversationList: [...conversationList], untold })
      untold = new Set()
      mutes.clear()
      for (const mute of frame.mutes ?? []) mutes.set(mute.convoId, mute)
      isListed = true
      options().muteSink?.applyAll(frame.mutes)
    }
    if (frame.type === 'conversation-muted') {
      mutes.set(frame.convoId, frame)
      options().muteSink?.applyOne(frame.convoId, frame.mutedUntil)
    }
  }

  return {
    state,
    actions,
    handle,
    settingOf: muteSetting,
    start: () => options().muteSink?.register(actions.setConvoMute),
    reset() {
      state.set(NO_LIST)
      untold = new Set()
      mutes.clear()
      isListed = false
    },
    restoreOutbox(entries: readonly OutboxEntry[]) {
      for (const { msg } of entries) if (msg.type === 'conversation-hide') untold.add(msg.convoId)
    },
  }
}
