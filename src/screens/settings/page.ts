import type { SettingsModels } from './models.ts'

export type SettingsTab =
  | 'profile'
  | 'privacy'
  | 'devices'
  | 'secretChats'
  | 'notifications'
  | 'voice'
  | 'images'
  | 'aiAccess'
  | 'general'
  | 'appearance'
  | 'keybinds'
  | 'developer'
  | 'diagnostics'

/** A tab, and the setting id of a row on it. */
export interface SettingsTarget {
  tab: SettingsTab
  id: string
}

export interface SettingsPageProps extends SettingsModels {
  /** All three are read once, when the page mounts. */
  initialTab?: SettingsTab
  initialJump?: string
  initialQuery?: string
  onClose(): void
}

/** Every pane is given all of this, and picks what it needs. */
export interface PaneProps extends SettingsModels {
  /** A search hides the pane: it keeps its state, and stops whatever is live on it. */
  suspended: boolean
  /** A link to another pane, from which Back returns. */
  onOpenPane(tab: SettingsTab): void
}
