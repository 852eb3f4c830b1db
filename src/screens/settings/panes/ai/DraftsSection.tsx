import Sparkles from 'lucide-react/icons/sparkles'
import { isolate } from '../../../../../shared/bidi.ts'
import { aiDraftLine } from '../../../../domains/ai/index.ts'
import { SettingsList, SettingsListItem, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { DraftButtons } from '../../../../widgets/thread/index.ts'
import type { AiSettingsModel } from '../../ai-models.ts'
import styles from './ai.module.css'

const HINT =
  'An AI whose token asks you first leaves its messages here and in the conversation they’re for. Nothing goes out until you tap Send.'

export function DraftsSection({ settings }: { settings: AiSettingsModel }) {
  const { drafts, draftResults: results, sendDraft: onSend, discardDraft: onDiscard } = settings
  return (
    <SettingsSection title="Waiting for you" hint={HINT}>
      <div className={styles.drafts}>
        <SettingsList label="Drafts to approve">
          {drafts.map(({ draft: { id, tokenName, body }, where }) => {
            const { text, refused } = aiDraftLine(results, id)
            return (
              <SettingsListItem
                key={id}
                lead={<Sparkles className="icon" aria-hidden />}
                title={`${isolate(tokenName)} → ${isolate(where)}`}
                actions={<DraftButtons draftId={id} {...{ onSend, onDiscard }} />}
              >
                <p className={styles.draft} dir="auto">
                  {body}
                </p>
                <p role="status" className={refused ? styles.refused : styles.hint}>
                  {text}
                </p>
              </SettingsListItem>
            )
          })}
        </SettingsList>
      </div>
    </SettingsSection>
  )
}
