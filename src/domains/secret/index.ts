export type { SecretVaultState } from '../../../bridge/secret-records.ts'
export type { SecretThreadSummary as SecretThread } from '../../../shared/frames/secret.ts'
export * from './contact-actions.ts'
export * from './desktop-dms.ts'
export * from './desktop-host.ts'
export * from './dm-sync.ts'
export type { SecretDmController } from './dms/controller.ts'
export { isBlocking } from './dms/standing.ts'
export { EMPTY_THREAD, type SealRefusal, type SecretPendingSend, type SecretRow, type SendBlock } from './dms/state.ts'
export type { SecretSyncController } from './identity/controller.ts'
export * from './identity/device-views.ts'
export * from './identity/reset-veto.ts'
export type { RestoreOutcome } from './identity/restore.ts'
export * from './identity/runs/texts.ts'
export { canCancelRun, runLive, type SecretRun } from './identity/runs/view.ts'
export type {
  AddedDeviceAlert,
  SecretContactEntry,
  SecretNoticeEntry,
  SecretSyncState,
  WaitingHint,
} from './identity/state.ts'
export * from './limits-line.ts'
export * from './on-screen.ts'
export { type SecretApi, SecretContext, useSecretApi, useSecretSync } from './sync.ts'
export * from './wording/contact.ts'
export * from './wording/errors.ts'
export * from './wording/history.ts'
export * from './wording/names.ts'
export * from './wording/notices.ts'
export * from './wording/pane.ts'
export { secretPendingResetBanner } from './wording/reset.ts'
export * from './wording/sign-out.ts'
export * from './wording/thread.ts'
