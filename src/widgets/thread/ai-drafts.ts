import type { ReactNode } from 'react'
import type { AiDraftRecord } from '../../domains/ai/index.ts'

/** The cards of the drafts that an AI tool wrote for a conversation. Not built yet: there are no drafts. */
export const useAiDraftBanner = (_target: AiDraftRecord['target']): ReactNode => null
