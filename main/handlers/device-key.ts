/*
 * Binds the four device-key channels straight to the methods of the session's `deviceKey`, so
 * arguments and results pass through here unchanged.
 */
import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { getSession } from '../session/index.ts'

export function registerDeviceKeyHandlers(): void {
  const { deviceKey } = getSession()
  handle(CH.deviceKey.publicKey, deviceKey.publicKey)
  handle(CH.deviceKey.unwrap, deviceKey.unwrap)
  handle(CH.deviceKey.unwrapEpoch, deviceKey.unwrapEpoch)
  handle(CH.deviceKey.rewrap, deviceKey.rewrap)
}
