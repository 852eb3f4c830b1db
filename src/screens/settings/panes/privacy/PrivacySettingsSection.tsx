import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import {
  LAST_SEEN_HINT,
  LAST_SEEN_LABEL,
  READ_RECEIPTS_HINT,
  READ_RECEIPTS_LABEL,
  SHARING_SECTION_HINT,
} from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import { AiPeopleSection } from '../ai/AiPeopleSection.tsx'

/** The switches show the account's record, so they move when the server has answered. */
export function PrivacySettingsSection({ privacy, aiPrivacy }: Pick<PaneProps, 'privacy' | 'aiPrivacy'>) {
  return (
    <>
      <SettingsSection title="Sharing" hint={SHARING_SECTION_HINT}>
        <SettingsRow
          id="privacy.readReceipts"
          label={READ_RECEIPTS_LABEL}
          hint={READ_RECEIPTS_HINT}
          checked={privacy.readReceipts}
          onChange={privacy.setReadReceipts}
        />
        <SettingsRow
          id="privacy.lastSeen"
          label={LAST_SEEN_LABEL}
          hint={LAST_SEEN_HINT}
          checked={privacy.shareLastSeen}
          onChange={privacy.setShareLastSeen}
        />
      </SettingsSection>
      {aiPrivacy && <AiPeopleSection ai={aiPrivacy} />}
    </>
  )
}
