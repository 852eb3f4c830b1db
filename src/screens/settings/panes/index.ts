import { type LazyScreen, lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import type { PaneProps, SettingsTab } from '../page.ts'

const pane = lazyScreen<PaneProps>

/** A tab without a line here is neither offered nor searched. */
export const PANES: Partial<Record<SettingsTab, LazyScreen<PaneProps>>> = {
  profile: pane(() => import('./profile/ProfileSettingsSection.tsx').then((m) => m.ProfileSettingsSection)),
  privacy: pane(() => import('./privacy/PrivacySettingsSection.tsx').then((m) => m.PrivacySettingsSection)),
  devices: pane(() => import('./devices/DevicesSettingsSection.tsx').then((m) => m.DevicesSettingsSection)),
  notifications: pane(() =>
    import('./notifications/NotificationSettingsSection.tsx').then((m) => m.NotificationSettingsSection),
  ),
  general: pane(() => import('./general/GeneralSettingsSection.tsx').then((m) => m.GeneralSettingsSection)),
  keybinds: pane(() => import('./keybinds/KeybindsSettingsSection.tsx').then((m) => m.KeybindsSettingsSection)),
  developer: pane(() => import('./developer/DeveloperSettingsSection.tsx').then((m) => m.DeveloperSettingsSection)),
  diagnostics: pane(() =>
    import('./diagnostics/DiagnosticsSettingsSection.tsx').then((m) => m.DiagnosticsSettingsSection),
  ),
  appearance: pane(() => import('./appearance/AppearancePane.tsx').then((m) => m.AppearancePane)),
}

/** In the same file as its pane, so that both arrive together. */
export const PreviewDock = lazyScreen(() =>
  import('./appearance/AppearancePane.tsx').then((m) => m.ChatAppearancePreviewDock),
)
