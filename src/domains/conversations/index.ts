export { ConversationsContext, useConversationsApi } from './context.ts'
export type { ConversationSyncOptions, ConversationsApi, MuteSink } from './types.ts'
export { useConversationSync } from './use-conversation-sync.ts'
