import { type ReactNode, useMemo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { AiDraftTarget } from '../../../../shared/frames/index.ts'
import { aiDraftLine, aiDraftsFor, useAiApi, useAiDraftOutcomes } from '../../../domains/ai/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './AiCard.module.css'
import { AiCard } from './AiCard.tsx'
import { DraftButtons, type Drafts, useDraftAnswers } from './DraftButtons.tsx'

const aiDraftTitle = (tokenName: string) => `Your AI (${isolate(tokenName)}) wrote this`

const composerNear = ({ parentElement: parent }: HTMLElement): HTMLElement | null =>
  parent && (parent.querySelector<HTMLElement>('.composer-editable') ?? composerNear(parent))

function AiDraftCards(props: Drafts) {
  const { listRef, answers } = useDraftAnswers(props, composerNear)
  return (
    <div ref={listRef}>
      {props.drafts.map(({ id, tokenName, body }) => {
        const { text, refused } = aiDraftLine(props.results, id)
        const line = (
          <p role="status" className={classNames(styles.line, refused && styles.refused)}>
            {text}
          </p>
        )
        return (
          <AiCard
            key={id}
            title={aiDraftTitle(tokenName)}
            aside={line}
            answers={<DraftButtons draftId={id} {...answers} />}
          >
            <p className={styles.body} dir="auto">
              {body}
            </p>
          </AiCard>
        )
      })}
    </div>
  )
}

/** The cards of the drafts that an AI tool wrote for a conversation; null while there are none. */
export function useAiDraftBanner(target: AiDraftTarget): ReactNode {
  const offered = useConnectionApi(({ features }) => features.aiSettings)
  const drafts = useAiApi(({ aiDrafts }) => aiDraftsFor(offered ? aiDrafts : null, target))
  const rest = useAiApi((ai) => ({ results: ai.aiDraftResults, onSend: ai.sendAiDraft, onDiscard: ai.discardAiDraft }))
  useAiDraftOutcomes(target)
  return useMemo(() => (drafts.length > 0 ? <AiDraftCards drafts={drafts} {...rest} /> : null), [drafts, rest])
}
