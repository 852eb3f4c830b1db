import type { ServerFrame } from '../../../shared/frames/index.ts'
import { reconciled } from '../../ground/chat/identity.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import type { ConversationActions, ConversationSyncOptions, ConversationsApi } from './types.ts'

/** The server's list of open conversations, hiding and muting. `options` is called again at every use. */
export function createConversationSync(options: () => ConversationSyncOptions) {
  const state = createStore<Pick<ConversationsApi, 'conversationList'>>({ conversationList: null })

  const actions: ConversationActions = {
    hideConvo: (convoId) => options().send({ type: 'conversation-hide', convoId, hidden: true }),
    unhideConvo: (convoId) => options().send({ type: 'conversation-hide', convoId, hidden: false }),
    setConvoMute: (convoId, mutedUntil) => options().send({ type: 'conversation-mute', convoId, mutedUntil }),
  }

  function handle(frame: ServerFrame) {
    if (frame.type === 'conversation-list') {
      const held = state.get().conversationList ?? undefined
      const conversationList = reconciled(held, frame.conversations, ({ kind, id }) => `${kind}:${id}`)
      state.set(patched(state.get(), { conversationList }))
      options().muteSink?.applyAll(frame.mutes)
    }
    if (frame.type === 'conversation-muted') options().muteSink?.applyOne(frame.convoId, frame.mutedUntil)
  }

  return {
    state,
    actions,
    handle,
    start: () => options().muteSink?.register(actions.setConvoMute),
    reset: () => state.set({ conversationList: null }),
  }
}
