import type { ServerFrame } from '../../../shared/frames/index.ts'
import { reconciled } from '../../ground/chat/identity.ts'
import { createStore } from '../../ground/state/store.ts'
import type { ConversationActions, ConversationSyncOptions, ConversationsApi } from './types.ts'

/** The server's list of open conversations, hiding and muting. `options` is asked anew at every use. */
export function createConversationSync(options: () => ConversationSyncOptions) {
  const list = createStore<ConversationsApi['conversationList']>(null)

  const actions: ConversationActions = {
    hideConvo: (convoId) => options().send({ type: 'conversation-hide', convoId, hidden: true }),
    unhideConvo: (convoId) => options().send({ type: 'conversation-hide', convoId, hidden: false }),
    setConvoMute: (convoId, mutedUntil) => options().send({ type: 'conversation-mute', convoId, mutedUntil }),
  }

  function handle(frame: ServerFrame) {
    if (frame.type === 'conversation-list') {
      list.update((held) => reconciled(held ?? undefined, frame.conversations, ({ kind, id }) => `${kind}:${id}`))
      options().muteSink?.applyAll(frame.mutes)
    }
    if (frame.type === 'conversation-muted') options().muteSink?.applyOne(frame.convoId, frame.mutedUntil)
  }

  return { list, actions, handle, reset: () => list.set(null) }
}
