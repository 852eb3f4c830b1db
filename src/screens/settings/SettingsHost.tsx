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
import { pick } from '../../ground/state/source.ts'
import { openStatusEditor } from '../../widgets/people/index.ts'
import { type RootSettings, type SettingsDomains, settingsModels } from './models.ts'
import type { SettingsTarget } from './page.ts'
import { SettingsPage } from './SettingsPage.tsx'

export interface SettingsHostProps extends RootSettings {
  overlays: { settingsTarget: SettingsTarget | null; closeSettings(): void }
}

const everything = <Api,>(api: Api) => api

/** Mounted only while the settings are open, so that each opening starts fresh. */
export function SettingsHost({ overlays: { settingsTarget, closeSettings }, ...root }: SettingsHostProps) {
  const domains: SettingsDomains = {
    features: useConnectionApi((api) => api.features),
    friends: useFriendsApi(everything),
    dms: useDmsApi(pick('setReadReceipts')),
    groups: useGroupsApi(pick('groups')),
    communities: useCommunitiesApi(pick('communities')),
    sessions: useSessionsApi(everything),
    bots: useBotsApi(everything),
    ai: useAiApi(everything),
    secret: useSecretApi(everything),
    media: useMediaClient(),
  }
  useAiDraftOutcomes()

  // The one status editor lives beside the account bar, which the page covers.
  const editStatus = () => {
    closeSettings()
    openStatusEditor()
  }

  return (
    <SettingsPage
      {...settingsModels(root, domains, editStatus)}
      initialTab={settingsTarget?.tab}
      initialJump={settingsTarget?.id}
      onClose={closeSettings}
    />
  )
}
