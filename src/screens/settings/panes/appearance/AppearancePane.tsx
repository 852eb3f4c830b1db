import type { PaneProps } from '../../page.ts'
import styles from './Appearance.module.css'
import { AppearanceSettingsSection } from './AppearanceSettingsSection.tsx'
import { ChatAppearancePreview } from './ChatAppearancePreview.tsx'
import { ChatAppearanceSettingsSection } from './ChatAppearanceSettingsSection.tsx'

export function AppearancePane({ theme, chat }: Pick<PaneProps, 'theme' | 'chat'>) {
  return (
    <>
      <AppearanceSettingsSection theme={theme} />
      <ChatAppearanceSettingsSection chat={chat} />
    </>
  )
}

export function ChatAppearancePreviewDock({ chat }: Pick<PaneProps, 'chat'>) {
  return (
    <div className={styles.dock}>
      <p>Preview</p>
      <ChatAppearancePreview prefs={chat.prefs} />
    </div>
  )
}
