/*
 * Runs the registration functions of the handler modules one after another, so that a single call
 * binds their channels. Each function looks up or creates what it needs by itself; the one thing
 * handed in from here is the clean-up for a sign-out. The functions are called just once per
 * process, since a second run would bind the same channels and add the same listeners again.
 */
import { clearMediaPartials } from '../media/index.ts'
import { registerEmojiHandlers, registerMobileAppHandlers, registerNoiseSuppressionHandlers } from './assets.ts'
import { registerAuthHandlers } from './auth.ts'
import { registerAudioHandlers, registerInputHandlers, registerKeybindHandlers } from './calls.ts'
import { registerContextMenuHandlers } from './context-menu.ts'
import { registerDeviceKeyHandlers } from './device-key.ts'
import { registerDiagnosticsHandlers } from './diagnostics.ts'
import { registerFileHandlers } from './files.ts'
import { registerMediaHandlers } from './media.ts'
import { registerNotificationHandlers } from './notifications.ts'
import { registerOutboxHandlers } from './outbox.ts'
import { registerSecretVaultHandlers } from './secret.ts'
import { registerSecretCodeHandlers } from './secret-codes.ts'
import { registerSecretDeviceHandlers } from './secret-devices.ts'
import { registerPopoutHandlers, registerScreenAwakeHandlers, registerSystemHandlers } from './system.ts'
import { registerUpdateHandlers } from './update.ts'
import { registerWindowHandlers } from './window.ts'

/** Handlers that listen to the same platform event are called in this order. */
export function registerAllHandlers(): void {
  registerWindowHandlers()
  // Subscribes to `unlock-screen`, so moving this line changes when the toasts hear of an unlock
  // compared with other listeners.
  registerNotificationHandlers()
  registerAudioHandlers()
  registerInputHandlers()
  registerKeybindHandlers()
  // Only hands the function over for later; no partial media is cleared during registration.
  registerAuthHandlers({ onSignOut: clearMediaPartials })
  registerOutboxHandlers()
  registerUpdateHandlers()
  registerDiagnosticsHandlers()
  registerSystemHandlers()
  registerScreenAwakeHandlers()
  registerPopoutHandlers()
  registerFileHandlers()
  registerMediaHandlers()
  registerDeviceKeyHandlers()
  registerSecretVaultHandlers()
  registerMobileAppHandlers()
  registerNoiseSuppressionHandlers()
  registerEmojiHandlers()
  registerContextMenuHandlers()
  // This call and the next divide the `secret` channels without overlap: the next one takes those
  // tied to a code window or to the state of a pairing run.
  registerSecretDeviceHandlers()
  registerSecretCodeHandlers()
}
