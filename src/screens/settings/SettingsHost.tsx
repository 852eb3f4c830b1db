import { Activity } from 'react'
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
import { FRIENDS_FIELDS, type RootSettings, type SettingsDomains, settingsModels } from './models.ts'
import type { SettingsTarget } from './page.ts'
import { SettingsPage } from './SettingsPage.tsx'

interface SettingsHostProps extends RootSettings {
  overlays: { settingsTarget: SettingsTarget | null; settingsAside?: boolean; closeSettings(): void }
}

const everything = <Api,>(api: Api) => api

const NO_PLACES = {}

/** Only the names, so that a friend coming online redraws nothing. */
function useNamedFriends() {
  const names = useFriendsApi(({ friends }) => Object.fromEntries(friends.map((one) => [one.userId, one.displayName])))
  return Object.entries(names).map(([userId, displayName]) => ({ userId, displayName }))
}

/** Mounted only while the settings are open, so that each opening starts fresh. */
export function SettingsHost({ overlays, ...root }: SettingsHostProps) {
  const { settingsTarget, settingsAside, closeSettings } = overlays
  const features = useConnectionApi((api) => api.features)
  // Groups and communities change often, and only an AI token's settings list them.
  const listsPlaces = features.aiSettings
  const domains: SettingsDomains = {
    features,
    friends: { ...useFriendsApi(pick(...FRIENDS_FIELDS)), friends: useNamedFriends() },
    dms: useDmsApi(pick('setReadReceipts')),
    groups: useGroupsApi(({ groups }) => ({ groups: listsPlaces ? groups : NO_PLACES })),
    communities: useCommunitiesApi(({ communities }) => ({ communities: listsPlaces ? communities : NO_PLACES })),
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
    <Activity mode={settingsAside ? 'hidden' : 'visible'}>
      <SettingsPage
        {...settingsModels(root, domains, editStatus)}
        initialTab={settingsTarget?.tab}
        initialJump={settingsTarget?.id}
        onClose={closeSettings}
      />
    </Activity>
  )
}
