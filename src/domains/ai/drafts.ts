// What a token that asks first has written, and what became of it.
import { aiPlaceKey } from '../../../shared/ai.ts'
import type { AiDraftRecord, AiDraftTarget, ServerFrame } from '../../../shared/frames/index.ts'
import { type ByKey, withKey } from '../../ground/state/records.ts'
import { type AiCore, type AiDraftNotice, type AiDraftResult, keepKeys } from './state.ts'

const AI_DRAFT_NOTICE_MS = 10_000
const MAX_REMEMBERED_DRAFTS = 64

const AI_DRAFT_DETAIL = 'Nothing has been sent. It goes out only if you tap Send, marked as sent by AI.'

/** The line under a draft. */
export function aiDraftLine(results: ByKey<AiDraftResult>, draftId: string) {
  const refusal = results[draftId]
  return { refused: refusal !== undefined, text: refusal ? refusal.message || 'It couldn’t be sent.' : AI_DRAFT_DETAIL }
}

export const aiDraftOutcomeText = (outcome: string, message?: string): string =>
  outcome === 'sent' ? 'Sent — marked as sent by AI.' : message || 'Sent for approval.'

export const aiDraftNoticeFresh = ({ at }: AiDraftNotice, now: number): boolean => now - at < AI_DRAFT_NOTICE_MS

export const aiDraftsFor = <Aimed extends { target: AiDraftTarget }>(
  drafts: readonly Aimed[] | null,
  target: AiDraftTarget,
) => drafts?.filter((draft) => aiPlaceKey(draft.target) === aiPlaceKey(target)) ?? []

export function createDrafts({ clock, send, get, patch }: AiCore) {
  // A result may arrive after its draft has left the list.
  let remembered: AiDraftRecord[] = []

  function onList(drafts: AiDraftRecord[]) {
    const listed = new Set(drafts.map(({ id }) => id))
    remembered = [...drafts, ...remembered.filter(({ id }) => !listed.has(id))].slice(0, MAX_REMEMBERED_DRAFTS)
    patch({ aiDrafts: drafts, aiDraftResults: keepKeys(get().aiDraftResults, (id) => listed.has(id)) })
  }

  function onResult({ draftId, outcome, message }: AiDraftResult) {
    const result = { draftId, outcome, message }
    if (outcome === 'refused') return patch({ aiDraftResults: withKey(get().aiDraftResults, draftId, result) })
    const target = remembered.find(({ id }) => id === draftId)?.target
    if (!target) return
    const at = clock.now()
    const waiting = get().aiDraftNotices.filter(
      (notice) => notice.draftId !== draftId && aiDraftNoticeFresh(notice, at),
    )
    patch({ aiDraftNotices: [...waiting, { ...result, target, at }] })
  }

  return {
    actions: {
      sendAiDraft: (draftId: string) => send({ type: 'ai-draft-send', draftId }),
      discardAiDraft: (draftId: string) => send({ type: 'ai-draft-discard', draftId }),
      clearAiDraftNotice: (told: AiDraftNotice) =>
        patch({ aiDraftNotices: get().aiDraftNotices.filter((notice) => notice !== told) }),
    },
    handle(frame: ServerFrame) {
      if (frame.type === 'ai-drafts') onList(frame.drafts)
      if (frame.type === 'ai-draft-result') onResult(frame)
    },
    reset() {
      remembered = []
    },
  }
}
