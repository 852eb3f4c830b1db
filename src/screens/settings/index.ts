import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export { SettingsPage, type SettingsTarget } from './page.ts'
export { useWhatsNew, type WhatsNewApi, WhatsNewModal } from './whats-new.ts'

export const SettingsHost = lazyScreen(() => import('./SettingsHost.tsx').then((m) => m.SettingsHost))
