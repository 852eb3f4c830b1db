/*
 * Builds the settings target a nudge leads to, so 'approve' gives the id `secretChats.approve`.
 */
import type { SettingsTarget } from '../../settings/index.ts'

export interface NudgeProps {
  openSettings(target: SettingsTarget): void
}

export const secretRow = (row: 'approve' | 'devices' | 'startFresh'): SettingsTarget => ({
  tab: 'secretChats',
  id: `secretChats.${row}`,
})
