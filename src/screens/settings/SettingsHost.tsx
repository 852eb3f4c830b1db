import { useAiApi, useAiDraftOutcomes } from '../../domains/ai/index.ts'
import { useBotsApi } from '../../domains/commands/index.ts'
import { useCommunitiesApi } from '../../domains/communities/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useGroupsApi } from '../../domains/groups/index.ts'
import { useSessionsApi } from '../../domains/logins/index.ts'
import { useMediaClient } from '../../domains/media/index.ts'
import { useSecretApi } from '../../domains/secret/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { openStatusEditor } from '../../widgets/people/index.ts'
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
