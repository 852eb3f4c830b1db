import type { SettingsIndexEntry } from '../../../widgets/settings-frame/index.ts'
import type { SettingsGate } from '../gates.ts'
import type { SettingsTab } from '../page.ts'
import { HINTS } from './hints.ts'

export type AccountEntry = SettingsIndexEntry<SettingsTab, SettingsGate>

const hints: Partial<Record<string, string>> = HINTS

/** The entries of one section of a pane, each with its row's hint. */
export const section = (tab: SettingsTab, title: string | undefined, rows: Omit<AccountEntry, 'tab' | 'section'>[]) =>
  rows.map((row): AccountEntry => ({ tab, section: title, hint: hints[row.id], ...row }))
