// The windows that show or take what the main window's page must never see.
import type { BrowserWindow } from 'electron'
import { systemClock } from '../../../shared/clock.ts'
import { createJoinWindow } from './join-window.ts'
import { createQrWindow } from './qr-window.ts'
import { createRestoreWindow } from './restore-window.ts'

export { RECOVERY_SHOWN_MS, type SecretQrKind, type SecretQrOptions } from './qr-window.ts'
export {
  SECRET_PAIR_QR_WINDOW_TEXT,
  SECRET_RECOVERY_WINDOW_TEXT,
  SECRET_RESTORE_CODE_ERROR,
  secretJoinWindowText,
} from './texts.ts'

/**
 * One instance of each window serves the whole process, so what a factory remembers as open is
 * shared by everyone who imports the functions below.
 */
const join = createJoinWindow(systemClock)
const qr = createQrWindow(systemClock)
const restore = createRestoreWindow(systemClock)

export const { askSecretJoin, cancelSecretJoin } = join
export const { askSecretRestoreCode, cancelSecretRestore } = restore
export const { showSecretQr, answeredSecretQr, expireSecretQr, closeSecretQr } = qr
export const { secretQrShowing, setSecretQrEnded, clearCopiedCodeOnQuit } = qr

/**
 * A join question that is still reading the theme has no window yet, so it does not count as open.
 */
export const secretWindowOpen = (): boolean => qr.secretQrOpen() || join.secretJoinOpen() || restore.secretRestoreOpen()

/**
 * Compares by identity with the windows open now. A window that was just answered no longer
 * counts, since its record is cleared before it is closed.
 */
export const isSecretWindow = (window: BrowserWindow): boolean =>
  qr.isSecretQrWindow(window) || join.isSecretJoinWindow(window) || restore.isSecretRestoreWindow(window)

/** How the screen-source ids of the open code windows begin. */
export const secretWindowSourcePrefixes = (): string[] =>
  [qr.secretQrSourcePrefix(), join.secretJoinSourcePrefix(), restore.secretRestoreSourcePrefix()].filter(
    (prefix) => prefix !== null,
  )
