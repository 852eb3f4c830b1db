/*
 * Maps each settings tab to the screen that draws it, loading the code of a pane through a dynamic
 * import. All the panes take the same `PaneProps`, so the page can render whichever is chosen
 * without knowing its kind.
 */
import { type LazyScreen, lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import type { PaneProps, SettingsTab } from '../page.ts'

/**
 * Fixes the type argument once, so each loader below is checked against `PaneProps`.
 */
const pane = lazyScreen<PaneProps>

/**
 * The `Record` type makes a tab without a pane a compile error, so a new tab needs its entry here.
 * The paths are written out in full because a bundler has to read them to split the code, and each
 * `then` picks the named export that is the component.
 */
export const PANES: Record<SettingsTab, LazyScreen<PaneProps>> = {
  profile: pane(() => import('./profile/ProfileSettingsSection.tsx').then((m) => m.ProfileSettingsSection)),
  privacy: pane(() => import('./privacy/PrivacySettingsSection.tsx').then((m) => m.PrivacySettingsSection)),
  devices: pane(() => import('./devices/DevicesSettingsSection.tsx').then((m) => m.DevicesSettingsSection)),
  secretChats: pane(() => import('./SecretChatsPane.tsx').then((m) => m.SecretChatsPane)),
  notifications: pane(() =>
    import('./notifications/NotificationSettingsSection.tsx').then((m) => m.NotificationSettingsSection),
  ),
  voice: pane(() => import('./voice/VoiceSettingsSection.tsx').then((m) => m.VoiceSettingsSection)),
  images: pane(() => import('./storage/ChatMediaSettingsSection.tsx').then((m) => m.ChatMediaSettingsSection)),
  aiAccess: pane(() => import('./ai/AiAccessSettingsSection.tsx').then((m) => m.AiAccessSettingsSection)),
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
