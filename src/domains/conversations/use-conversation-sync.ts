/*
 * Mounts the conversation sync as a slice; `createConversationSync` already takes its options as a
 * function, so it needs no wrapper.
 */
import { type Slice, useSlice } from '../../ground/gateway/slice.ts'
import { createConversationSync } from './conversation-sync.ts'
import type { ConversationSyncOptions, ConversationsApi } from './types.ts'

export const useConversationSync = (options: ConversationSyncOptions): Slice<ConversationsApi> =>
  useSlice(options, createConversationSync)
