import { useEffect } from 'react'
import type { AiDraftTarget } from '../../../shared/frames/index.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { type ShowToast, useToast } from '../../ground/ui/feedback/index.ts'
import { aiDraftNoticeFresh, aiDraftOutcomeText, aiDraftsFor } from './drafts.ts'
import type { AiDraftNotice } from './state.ts'
import { type AiApi, AiContext, useAiApi } from './sync.ts'

/** Several views may hold the same notice: the first clears it, and the others find it gone. */
function sayAiDraftNoticeOnce(notice: AiDraftNotice, toast: ShowToast, ai: AiApi) {
  if (!ai.aiDraftNotices.includes(notice)) return
  ai.clearAiDraftNotice(notice)
  if (aiDraftNoticeFresh(notice, Date.now())) toast(aiDraftOutcomeText(notice.outcome, notice.message), 'info')
}

/** Says in a toast what became of the drafts for that conversation; without one, of every draft. */
export function useAiDraftOutcomes(target?: AiDraftTarget): void {
  const ai = useDomain(AiContext)
  const toast = useToast()
  const notices = useAiApi(({ aiDraftNotices }) => (target ? aiDraftsFor(aiDraftNotices, target) : aiDraftNotices))
  useEffect(() => {
    for (const notice of notices) sayAiDraftNoticeOnce(notice, toast, ai.get())
  }, [notices, toast, ai])
}
