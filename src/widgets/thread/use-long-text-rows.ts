import type { ChatMessage } from '../../../shared/frames/index.ts'
import { useLongTextApi } from '../../domains/long-text/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import type { LongTextRow } from '../messages/index.ts'

/** Only the rows of long messages read the cache, so a full text that arrives redraws no other row. */
export function useLongTextRows(conversationRef: string, textCap: number) {
  const api = useLongTextApi((longText) => longText)
  const shared = {
    textCap,
    onLoadFull: useStable((id: string, editedAt?: number) => api.request(conversationRef, id, editedAt)),
    onFetchFull: useStable((id: string, editedAt?: number) => api.fetchFull(conversationRef, id, editedAt)),
    onClearEditRejection: api.clearEditRejection,
  }
  const fullTextFor = ({ id, editedAt, fullLen }: ChatMessage) =>
    fullLen === undefined ? null : api.fullText(id, editedAt)

  const row = (m: ChatMessage): LongTextRow => ({
    ...shared,
    editRejected: api.editRejections[m.id],
    ...(m.fullLen !== undefined && {
      fullText: fullTextFor(m),
      fullStatus: api.status(m.id, m.editedAt),
      fullVersion: api.cachedVersion(m.id),
    }),
  })
  return { row, fullTextFor }
}
