import { railTimeLabel } from '../../../../shared/days.ts'
import { type SecretSyncState, secretNoticeText } from '../../../domains/secret/index.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { PANE } from '../words.ts'
import styles from './settings.module.css'

const MAX_SHOWN = 6
const WORDS = PANE.recent

export function RecentSection({ state: { notices, vault } }: { state: SecretSyncState }) {
  const isMe = (sdId: string) => vault?.kind !== 'none' && vault?.sdId === sdId
  const lines = notices
    .map(({ notice, at }, index) => ({
      key: `${at} ${index}`,
      at,
      text: 'event' in notice ? PANE.selfEvent(notice.event.kind) : secretNoticeText(notice, isMe),
    }))
    .filter(({ text }) => text)
    .slice(0, MAX_SHOWN)
  if (lines.length === 0) return null

  const list = (
    <ul className={styles.recent} aria-label={WORDS.label}>
      {lines.map(({ key, at, text }) => (
        <li key={key}>
          <span>{text}</span>
          <time>{railTimeLabel(at)}</time>
        </li>
      ))}
    </ul>
  )
  return (
    <SettingsSection title={WORDS.title}>
      <SettingsRow id="secretChats.recent" label={WORDS.label} hint={WORDS.hint} wide control={list} />
    </SettingsSection>
  )
}
