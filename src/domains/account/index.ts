export type { ManualStatus } from './presence/manual.ts'
export { type OwnPresence, useAdvertisePresence, usePresence } from './presence/use-presence.ts'
export { type PresencePrefsApi, usePresencePrefs } from './presence/use-presence-prefs.ts'
export { useSecretSignOut } from './use-secret-sign-out.ts'
