import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { getWindow } from '../main-window.ts'
import { setLinkQrUp } from '../secret/index.ts'

export function registerSecretHandlers(): void {
  handle(CH.secret.protect, (on) => {
    setLinkQrUp(on === true)
    getWindow()?.setContentProtection(on === true)
    return true as const
  })
}
