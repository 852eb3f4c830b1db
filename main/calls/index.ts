// Shared sound, remote control and global keybinds, put together over the platform.
import { BrowserWindow, desktopCapturer, globalShortcut, screen } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { systemClock } from '../../shared/clock.ts'
import { getWindow, sendToRenderer, showAndFocus, toggleWindow } from '../main-window.ts'
import { inputHeld } from '../secret/index.ts'
import { createAudioHost } from './audio-host.ts'
import { createInputGate } from './input/gate.ts'
import { createKeybindHost } from './keybind-host.ts'
import { loadAudioCap, loadInputCap } from './native-modules.ts'
import type { ListSources } from './sources.ts'

// Pictures of any other size would be taken, and waited for.
const NO_PICTURES = { width: 0, height: 0 }

const listSources: ListSources = (type) => desktopCapturer.getSources({ types: [type], thumbnailSize: NO_PICTURES })

export const audioHost = createAudioHost({
  loadAudioCap,
  loadInputCap,
  listSources,
  ownPid: process.pid,
  push: (...block) => sendToRenderer(CH.audio.pcm, ...block),
})

export const keybindHost = createKeybindHost({
  shortcuts: () => globalShortcut,
  loadInputCap,
  onAction(action) {
    if (action === 'showWindow') toggleWindow()
    if (action === 'openSettings') showAndFocus()
    sendToRenderer(CH.keybinds.action, action)
  },
  onHold: (edge) => sendToRenderer(CH.keybinds.hold, edge),
  onHookLost: () => sendToRenderer(CH.keybinds.hookLost),
})

export const control = createInputGate({
  loadInputCap,
  listSources,
  screen: () => screen,
  getWindow,
  getOwnWindows: () => BrowserWindow.getAllWindows(),
  ownPid: process.pid,
  held: () => inputHeld(),
  ownKeybinds: keybindHost.ownKeybinds,
  clock: systemClock,
  onPaused: (paused) => sendToRenderer(paused ? CH.input.controlPaused : CH.input.controlResumed),
})

export const stopAllAudio = audioHost.stopAll

/** Ends remote control, and releases the keys and buttons that it holds. */
export const closeInputGate = control.closeGate

/** Unregisters the global shortcuts and stops the held-key hook. */
export const teardownKeybinds = keybindHost.teardown
