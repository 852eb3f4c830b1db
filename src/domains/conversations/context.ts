import { createContext } from 'react'
import { useDomain } from '../../ground/gateway/slice.ts'
import type { ConversationsApi } from './types.ts'

export const ConversationsContext = createContext<ConversationsApi | null>(null)

export const useConversationsApi = (): ConversationsApi => useDomain(ConversationsContext, 'useConversationsApi')
