export { ConversationsContext, useConversationsApi } from './context.ts'
export type { MuteSink } from './types.ts'
export { useConversationSync } from './use-conversation-sync.ts'
