// The settings page knows nothing of the gateway or the root: it gets plain records of values and operations.
import type { ComponentType } from 'react'
import type { ServerFeatures, UserRecord } from '../../../shared/frames/index.ts'
import type { PresencePrefsApi } from '../../domains/account/index.ts'
import type { AiApi, AiPlaceLists } from '../../domains/ai/index.ts'
import type { ChatAppearanceApi, ThemeApi } from '../../domains/appearance/index.ts'
import type { AppBehavior } from '../../domains/behavior/index.ts'
import type { CallPrefsApi, VoiceSettings } from '../../domains/calls/index.ts'
import type { BotsApi } from '../../domains/commands/index.ts'
import type { CommunitiesApi } from '../../domains/communities/index.ts'
import type { Diagnostics } from '../../domains/diagnostics/index.ts'
import type { DmsApi } from '../../domains/dms/index.ts'
import type { FriendsApi } from '../../domains/friends/index.ts'
import type { GroupsApi } from '../../domains/groups/index.ts'
import type { Keybinds } from '../../domains/keybinds/index.ts'
import type { SessionsApi } from '../../domains/logins/index.ts'
import type { MediaClient, MediaPrefsApi } from '../../domains/media/index.ts'
import type { NotificationPrefsApi } from '../../domains/notifications/index.ts'
import type { SecretApi } from '../../domains/secret/index.ts'
import type { ServerApi } from '../../domains/session/index.ts'
import { aiModel, aiPrivacyModel } from './ai-models.ts'
import type { WhatsNewApi } from './whats-new/use-whats-new.ts'

export interface SecretPaneProps {
  secret: NonNullable<ReturnType<typeof secretModel>>
  suspended?: boolean
}

/** What the root holds. */
export interface RootSettings {
  self: UserRecord
  prefs: NotificationPrefsApi
  behavior: AppBehavior
  theme: ThemeApi
  chat: ChatAppearanceApi
  keybinds: Keybinds
  voice?: VoiceSettings
  whatsNew: WhatsNewApi
  presencePrefs: PresencePrefsApi
  callPrefs: CallPrefsApi
  diagnostics: Diagnostics
  mediaPrefs: MediaPrefsApi
  serverUrl: string
  inviteBase: string
  serverApi: ServerApi
  SecretPane: ComponentType<SecretPaneProps>
  uploadAvatar(image: Blob): Promise<void>
  clearAvatar(): void
}

export const FRIENDS_FIELDS = [
  'updateProfile',
  'setBio',
  'expected',
  'friendError',
  'clearFriendError',
  'setSchedulingZone',
  'setShareLastSeen',
  'setAiAllowAll',
] as const

export interface SettingsDomains {
  features: ServerFeatures
  friends: Pick<FriendsApi, (typeof FRIENDS_FIELDS)[number]> & Pick<AiPlaceLists, 'friends'>
  dms: Pick<DmsApi, 'setReadReceipts'>
  groups: Pick<GroupsApi, 'groups'>
  communities: Pick<CommunitiesApi, 'communities'>
  sessions: SessionsApi
  bots: BotsApi
  ai: AiApi
  secret: SecretApi
  media: MediaClient | null
}

export type SettingsModels = ReturnType<typeof settingsModels>

export function settingsModels(root: RootSettings, domains: SettingsDomains, editStatus: () => void) {
  const { self, serverUrl, whatsNew, presencePrefs, callPrefs } = root
  const { features, friends, ai } = domains
  const { groups } = domains.groups
  const { communities } = domains.communities
  return {
    prefs: root.prefs,
    behavior: root.behavior,
    theme: root.theme,
    chat: root.chat,
    keybinds: root.keybinds,
    voice: root.voice,
    diagnostics: root.diagnostics,
    server: root.serverApi,
    whatsNew: { autoShow: whatsNew.autoShow, setAutoShow: whatsNew.setAutoShow, onView: whatsNew.show },
    presence: { ...presencePrefs.prefs, setAutoBusyInCall: presencePrefs.setAutoBusyInCall },
    calls: { ...callPrefs.prefs, setAutoLeaveWhenAlone: callPrefs.setAutoLeaveWhenAlone },
    scheduling: schedulingModel(self, domains),
    privacy: privacyModel(self, domains),
    profile: { ...profileModel(root, domains), editStatus },
    chatMedia: chatMediaModel(root.mediaPrefs, domains),
    mobile: { serverUrl, webBase: root.inviteBase },
    dev: { serverUrl, ...domains.bots },
    deviceLink: { serverUrl },
    activeSessions: domains.sessions,
    secret: secretModel(domains.secret),
    SecretPane: root.SecretPane,
    ai: aiModel(ai, features, serverUrl, { friends: friends.friends, groups, communities, selfId: self.id }),
    aiPrivacy: aiPrivacyModel(ai, features, self, friends),
  }
}

/** Only the server stores the zone, so the picker returns to the old zone after a refusal. */
const schedulingModel = (self: UserRecord, { features, friends }: SettingsDomains) => ({
  zone: self.schedulingZone ?? null,
  setZone: friends.setSchedulingZone,
  available: features.schedulingZone === true,
})

const privacyModel = (self: UserRecord, { dms, friends }: SettingsDomains) => ({
  readReceipts: self.readReceipts ?? true,
  setReadReceipts: dms.setReadReceipts,
  shareLastSeen: self.shareLastSeen ?? true,
  setShareLastSeen: friends.setShareLastSeen,
})

const profileModel = ({ self, uploadAvatar, clearAvatar }: RootSettings, { features, friends }: SettingsDomains) => ({
  self,
  updateProfile: friends.updateProfile,
  setBio: friends.setBio,
  expected: friends.expected,
  friendError: friends.friendError,
  clearError: friends.clearFriendError,
  avatarsEnabled: features.avatars === true,
  uploadAvatar,
  clearAvatar,
})

const chatMediaModel = ({ prefs, ...setters }: MediaPrefsApi, { features, media }: SettingsDomains) => ({
  ...prefs,
  ...setters,
  enabled: features.mediaAttachments === true,
  tiersEnabled: features.mediaTiers === true,
  directEnabled: features.mediaDirect === true,
  ...(media && { requestUsage: media.requestUsage, removeServerCopy: media.removeServerCopy, onUsage: media.onUsage }),
})

const secretModel = ({ state, controller }: SecretApi) =>
  controller && state?.enabled ? { state, actions: controller } : null
