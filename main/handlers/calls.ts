import { powerMonitor } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { audioHost, control, keybindHost } from '../calls/index.ts'
import { handle } from '../ipc.ts'
import { noteCaptureEnded } from '../secret/index.ts'

export function registerAudioHandlers(): void {
  handle(CH.audio.available, audioHost.available)
  handle(CH.audio.listApps, audioHost.listApps)
  handle(CH.audio.start, audioHost.start)
  handle(CH.audio.stop, audioHost.stop)
}

export function registerInputHandlers(): void {
  handle(CH.input.available, control.available)
  handle(CH.input.registerShare, (sourceId) => {
    if (sourceId === null) noteCaptureEnded()
    return control.registerShare(sourceId)
  })
  handle(CH.input.setControl, (enabled) => control.setControl(enabled === true))
  handle(CH.input.move, control.move)
  handle(CH.input.button, (b, down, x, y) => control.button(b, Boolean(down), x, y))
  handle(CH.input.wheel, control.wheel)
  handle(CH.input.key, (vk, down, ext) => control.key(vk, Boolean(down), Boolean(ext)))
  handle(CH.input.text, control.text)
}

export function registerKeybindHandlers(): void {
  handle(CH.keybinds.setConfig, keybindHost.setConfig)
  powerMonitor.on('resume', keybindHost.renewHook)
  powerMonitor.on('unlock-screen', keybindHost.renewHook)
}
