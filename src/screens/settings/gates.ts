import { isSecretV2Head, type SecretSyncState } from '../../domains/secret/index.ts'
import type { SettingsModels } from './models.ts'
import { layoutHasSurfaces } from './panes/appearance/layouts.ts'

export type SettingsGates = ReturnType<typeof settingsGates>
export type SettingsGate = keyof SettingsGates

/** Someone who said that a change of keys wasn't theirs is shown only the way back. */
const hasHistoryRows = (state: SecretSyncState) =>
  isSecretV2Head(state) && state.vault?.kind === 'certified' && !state.vault.disowned

/** What this account, server and computer have. A tab or a row that depends on one of these names it as its `gate`. */
export const settingsGates = ({ profile, scheduling, chatMedia, chat, secret, ai }: SettingsModels) => ({
  avatars: profile.avatarsEnabled,
  schedulingZone: scheduling.available,
  chatMedia: chatMedia.enabled,
  mediaTiers: chatMedia.enabled && chatMedia.tiersEnabled,
  chatSurfaces: layoutHasSurfaces(chat.prefs.layout),
  secretChats: secret !== null,
  secretCertified: secret?.state.vault?.kind === 'certified',
  secretV2Certified: secret !== null && hasHistoryRows(secret.state),
  aiDms: ai !== null,
  aiSettings: ai?.settings !== undefined,
  aiReach: ai?.settings?.reach !== undefined,
})
