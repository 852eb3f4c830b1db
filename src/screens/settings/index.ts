import { lazyScreen } from '../../ground/state/lazy-screen.tsx'
import { PANES } from './panes/index.ts'

export type { SecretPaneProps } from './models.ts'
export type { SettingsTarget } from './page.ts'
export { useWhatsNew } from './whats-new/use-whats-new.ts'

/** Loads together with the pane that it usually opens on. */
export const SettingsHost = lazyScreen(async () => {
  const [host] = await Promise.all([import('./SettingsHost.tsx'), PANES.general.preload()])
  return host.SettingsHost
})

export const WhatsNewModal = lazyScreen(() => import('./whats-new/WhatsNewModal.tsx').then((m) => m.WhatsNewModal))
