/*
 * Binds the updater to Electron: a single lazily made instance is given the real clock, fetch,
 * process data and window functions, and the exports pass calls on to it. The launch and setup
 * functions create the instance when it is missing, while those for quitting, teardown and a lost
 * renderer act only on one that already exists. Status updates flow the other way, through `push`
 * to the renderer.
 */
import { app, BrowserWindow, powerMonitor } from 'electron'
import { CH } from '../../bridge/channels.ts'
import type { UpdateStatus } from '../../bridge/records.ts'
import { BUILD_SETTINGS } from '../../shared/build-settings.ts'
import { systemClock } from '../../shared/clock.ts'
import { quit, sendToRenderer } from '../main-window.ts'
import { systemFetch } from '../system-fetch.ts'
import type { CopyKind } from './host.ts'
import { isInstalledCopy } from './installed-copy.ts'
import { startDetached } from './start-detached.ts'
import { createUpdater, type Updater } from './updater.ts'

const TRUSTED_UPDATE_KEYS = Object.values(BUILD_SETTINGS.updateKeys)

const sendUpdateStatus = (status: UpdateStatus) => sendToRenderer(CH.update.status, status)

let updater: Updater | undefined
let knownKind: CopyKind | undefined

/** Only the installed copy updates itself and may own the login item. */
export function copyKind(): CopyKind {
  if (!app.isPackaged) return 'development'
  if (knownKind) return knownKind
  const { installed, certain } = isInstalledCopy(process.execPath)
  const kind = installed ? 'installed' : 'stray'
  // An uncertain answer isn't kept: if the folder can't be listed, the copy counts as installed
  // for this call, and the next call lists the folder again.
  if (certain) knownKind = kind
  return kind
}

/** Made on first use, since the user-data folder depends on the profile. */
export function getUpdater(): Updater {
  updater ??= createUpdater({
    userDataDir: app.getPath('userData'),
    version: app.getVersion(),
    exe: process.execPath,
    argv: process.argv,
    trustedKeys: TRUSTED_UPDATE_KEYS,
    clock: systemClock,
    fetch: systemFetch,
    copyKind,
    startDetached,
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    hasFocus: () => BrowserWindow.getFocusedWindow() !== null,
    push: sendUpdateStatus,
    quit,
  })
  return updater
}

export function setupAutoUpdate(): void {
  // Both are taken off the object and called without it, so neither may rely on `this`.
  const { setup, noteWake } = getUpdater()
  setup()
  powerMonitor.on('resume', noteWake)
  powerMonitor.on('unlock-screen', noteWake)
  powerMonitor.on('user-did-become-active', noteWake)
}

export const installStagedAtLaunch = (): Promise<boolean> => getUpdater().installStagedAtLaunch()

export const consumeRelaunchHidden = (): boolean => getUpdater().consumeRelaunchHidden()

/**
 * Without an updater this yields undefined and creates nothing, so a caller can't count on getting
 * a result.
 */
export const installOnQuit = () => updater?.installOnQuit()

export const teardownUpdate = () => updater?.teardown()

/** With no page to ask, the person counts as being in a call. */
export const rearmCallActiveOnRendererLoss = () => updater?.setCallActive(true)
