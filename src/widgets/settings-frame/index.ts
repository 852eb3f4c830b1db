export { SettingsFrame } from './SettingsFrame.tsx'
export { normalize, type SettingsIndexEntry, searchSettings } from './search.ts'
export type { TabGroup, TabMeta } from './tabs.ts'
