/*
 * Gathers the secret chat screens for the rest of the app, exporting some directly and wrapping
 * three in `lazyScreen`, whose modules come in through dynamic imports that pick out the named
 * component.
 */
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export * from './contact.ts'
export { SecretLimitsModal } from './SecretLimitsModal.tsx'
export { SecretSetupSheet } from './setup/SecretSetupSheet.tsx'

export const SecretNudges = lazyScreen(() => import('./nudges/SecretNudges.tsx').then((m) => m.SecretNudges))
export const SignedOutResets = lazyScreen(() =>
  import('./signed-out/SignedOutResets.tsx').then((m) => m.SignedOutResets),
)
export const SecretChatsSettingsSection = lazyScreen(() =>
  import('./settings/SecretChatsSettingsSection.tsx').then((m) => m.SecretChatsSettingsSection),
)
