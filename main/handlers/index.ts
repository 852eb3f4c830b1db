import { clearMediaPartials } from '../media/index.ts'
import { registerEmojiHandlers, registerMobileAppHandlers, registerNoiseSuppressionHandlers } from './assets.ts'
import { registerAuthHandlers } from './auth.ts'
import { registerContextMenuHandlers } from './context-menu.ts'
import { registerDeviceKeyHandlers } from './device-key.ts'
import { registerDiagnosticsHandlers } from './diagnostics.ts'
import { registerNotificationHandlers } from './notifications.ts'
import { registerOutboxHandlers } from './outbox.ts'
import { registerSecretHandlers } from './secret.ts'
import { registerPopoutHandlers, registerScreenAwakeHandlers, registerSystemHandlers } from './system.ts'
import { registerUnavailableHandlers } from './unavailable.ts'
import { registerUpdateHandlers } from './update.ts'
import { registerWindowHandlers } from './window.ts'

/** Handlers that listen to the same platform event are called in this order. */
export function registerAllHandlers(): void {
  registerWindowHandlers()
  registerNotificationHandlers()
  registerAuthHandlers({ onSignOut: clearMediaPartials })
  registerOutboxHandlers()
  registerUpdateHandlers()
  registerDiagnosticsHandlers()
  registerSystemHandlers()
  registerScreenAwakeHandlers()
  registerPopoutHandlers()
  registerDeviceKeyHandlers()
  registerMobileAppHandlers()
  registerNoiseSuppressionHandlers()
  registerEmojiHandlers()
  registerContextMenuHandlers()
  registerSecretHandlers()
  registerUnavailableHandlers()
}
