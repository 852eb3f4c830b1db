import { openStatusEditor } from '../account/index.ts'
import { useAiApi, useAiDraftOutcomes } from '../ai/index.ts'
import { useCommunitiesApi } from '../communities/index.ts'
import { useBotsApi } from '../composer/index.ts'
import { useDmsApi } from '../dms/index.ts'
import { useFriendsApi } from '../friends/index.ts'
import { useConnectionApi } from '../gateway/connection-context.ts'
import { useGroupsApi } from '../groups/index.ts'
import { useMediaClient } from '../media/index.ts'
import { useSecretApi } from '../secret/index.ts'
import { useSessionsApi } from '../sessions/index.ts'
import { type RootSettings, type SettingsDomains, settingsModels } from './models.ts'
import { SettingsPage, type SettingsTarget } from './page.ts'

export interface SettingsHostProps extends RootSettings {
  overlays: { settingsTarget: SettingsTarget | null; closeSettings(): void }
}

/** Mounted only while the settings are open, so that each opening starts fresh. */
export function SettingsHost({ overlays: { settingsTarget, closeSettings }, ...root }: SettingsHostProps) {
  const domains: SettingsDomains = {
    features: useConnectionApi().features,
    friends: useFriendsApi(),
    dms: useDmsApi(),
    groups: useGroupsApi(),
    communities: useCommunitiesApi(),
    sessions: useSessionsApi(),
    bots: useBotsApi(),
    ai: useAiApi(),
    secret: useSecretApi(),
    media: useMediaClient(),
  }
  useAiDraftOutcomes()

  // The one status editor lives beside the account bar, which the page covers.
  const editStatus = () => {
    closeSettings()
    openStatusEditor()
  }

  if (!SettingsPage) return null
  return (
    <SettingsPage
      {...settingsModels(root, domains, editStatus)}
      initialTab={settingsTarget?.tab}
      initialJump={settingsTarget?.id}
      onClose={closeSettings}
    />
  )
}
