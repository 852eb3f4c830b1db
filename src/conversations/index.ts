export { ConversationsContext, useConversationsApi } from './context.ts'
export { ConversationsRail } from './rail/ConversationsRail.tsx'
export type { ConversationSyncOptions, ConversationsApi, MuteSink } from './types.ts'
export { useConversationSync } from './use-conversation-sync.ts'
