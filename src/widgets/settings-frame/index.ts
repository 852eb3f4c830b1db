export { SettingsFrame } from './SettingsFrame.tsx'
export type { SettingsIndexEntry } from './search.ts'
export type { TabGroup, TabMeta } from './tabs.ts'
