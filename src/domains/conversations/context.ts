/*
 * Creates the conversations context and the hook through which components select from it.
 */
import { domainContext, selectorHook } from '../../ground/gateway/slice.ts'
import type { ConversationsApi } from './types.ts'

export const ConversationsContext = domainContext<ConversationsApi>('useConversationsApi')
export const useConversationsApi = selectorHook(ConversationsContext)
