/*
 * Defines the entries of the settings search, a way to make them tab by tab, and the test of
 * whether a member can reach one.
 */
import type { SettingsIndexEntry } from '../../../../widgets/settings-frame/index.ts'
import { type CommunitySettingsGates, type Gate, gateAllows } from '../gates.ts'
import { type CommunityTab, canOpenTab } from '../tabs.ts'

export interface CommunityEntry extends SettingsIndexEntry<CommunityTab, Gate> {
  companyOnly?: boolean
}

type Options = Pick<CommunityEntry, 'section' | 'gate' | 'companyOnly'>

/** Makes the entries of one tab. `name` is the row's id after "community.". */
export const entryOn =
  (tab: CommunityTab) =>
  (name: string, label: string, keywords: readonly string[], options?: Options): CommunityEntry => ({
    id: `community.${name}`,
    tab,
    label,
    keywords,
    ...options,
  })

/**
 * All three conditions must hold. An entry without a gate of its own depends on its tab alone,
 * unless it is marked `companyOnly`.
 */
export const canReachEntry = (entry: CommunityEntry, gates: CommunitySettingsGates, isCompany: boolean): boolean =>
  canOpenTab(entry.tab, gates, isCompany) && gateAllows(gates, entry.gate) && (isCompany || !entry.companyOnly)
