import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export { hasSettingsTab } from './page/panes.ts'

export const CommunitySettingsPage = lazyScreen(() =>
  import('./page/CommunitySettingsPage.tsx').then((m) => m.CommunitySettingsPage),
)

export const ChannelPermissionsEditor = lazyScreen(() =>
  import('./overrides/ChannelPermissionsEditor.tsx').then((m) => m.ChannelPermissionsEditor),
)

export const ChannelSettings = lazyScreen(() => import('./channel/ChannelSettings.tsx').then((m) => m.ChannelSettings))
