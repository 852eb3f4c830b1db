import { useEffect, useRef } from 'react'
import type { AiDraftRecord } from '../../../../shared/frames/index.ts'
import type { AiDraftResult } from '../../../domains/ai/index.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { focusIfDropped, wasPressedByKey } from '../../../ground/ui/overlay/index.ts'

export interface Drafts {
  drafts: readonly AiDraftRecord[]
  results: ByKey<AiDraftResult>
  onSend(draftId: string): void
  onDiscard(draftId: string): void
}

/**
 * An answered draft takes its buttons with it. After a key, the focus then moves to the Send button that is now in its
 * place. When the whole list goes, it moves to what `afterLast` found at the press.
 */
export function useDraftAnswers(
  { drafts, results, onSend, onDiscard }: Drafts,
  afterLast: (list: HTMLElement) => HTMLElement | null,
) {
  const listRef = useRef<HTMLDivElement>(null)
  const acted = useRef<{ draftId: string; position: number; fallback: HTMLElement | null }>(null)

  useEffect(() => {
    if (!acted.current) return
    const { draftId, position } = acted.current
    const stays = drafts.some(({ id }) => id === draftId)
    if (!stays || results[draftId]) acted.current = null
    if (stays) return
    const buttons = [...(listRef.current?.querySelectorAll<HTMLElement>('[data-ai-draft-send]') ?? [])]
    if (wasPressedByKey()) focusIfDropped(buttons[position] ?? buttons.at(-1))
  }, [drafts, results])
  useEffect(() => () => focusIfDropped(acted.current?.fallback), [])

  const remembering = (answer: (draftId: string) => void) => (draftId: string) => {
    const position = drafts.findIndex(({ id }) => id === draftId)
    acted.current = { draftId, position, fallback: listRef.current && afterLast(listRef.current) }
    answer(draftId)
  }
  return { listRef, answers: { onSend: remembering(onSend), onDiscard: remembering(onDiscard) } }
}

export function DraftButtons({
  draftId,
  onSend,
  onDiscard,
}: { draftId: string } & Pick<Drafts, 'onSend' | 'onDiscard'>) {
  return (
    <>
      <Button type="button" variant="ghost" className="small" singleClick onClick={() => onDiscard(draftId)}>
        Discard
      </Button>
      <Button
        type="button"
        variant="primary"
        className="small"
        singleClick
        data-ai-draft-send
        onClick={() => onSend(draftId)}
      >
        Send
      </Button>
    </>
  )
}
