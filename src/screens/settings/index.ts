export { SettingsPage, type SettingsTarget } from './page.ts'
export { SettingsHost } from './SettingsHost.tsx'
export { useWhatsNew, type WhatsNewApi, WhatsNewModal } from './whats-new.ts'
