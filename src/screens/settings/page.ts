import { laterScreen } from '../../ground/state/later.ts'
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
  /** Both are read once, when the page mounts. */
  initialTab?: SettingsTab
  initialJump?: string
  onClose(): void
}

export const SettingsPage = laterScreen<SettingsPageProps>()
