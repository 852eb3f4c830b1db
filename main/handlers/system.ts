/*
 * Answers the page's questions about the computer and tells it when the screen locks or the
 * machine sleeps. The same events make the window's focus be worked out anew, and a timer catches
 * locks that no event reports. Registering starts these listeners and the timer with no way to
 * stop them, so it should happen once per run. Keeping the screen awake and the popout window are
 * registered separately.
 */
import { hostname } from 'node:os'
import { app, desktopCapturer, powerMonitor } from 'electron'
import { CH } from '../../bridge/channels.ts'
import type { ScreenSource } from '../../bridge/records.ts'
import { audioHost } from '../calls/index.ts'
import { handle } from '../ipc.ts'
import { isScreenLocked, sendToRenderer } from '../main-window.ts'
import { pushFocus } from '../notifications/index.ts'
import { askPopoutToClose, openPopout, setPopoutTitle } from '../popout.ts'
import { secretWindowSourcePrefixes } from '../secret/index.ts'
import { holdScreenAwake, releaseScreenAwake } from '../shell/screen-awake.ts'

const LOCK_WATCH_MS = 5000
/** The window's focus settles a moment after the lock screen comes or goes. */
const FOCUS_RECHECK_MS = 1500
const THUMBNAIL_SIZE = { width: 320, height: 180 }

/**
 * Catches what `read` throws while it runs; a promise that rejects later would pass through.
 */
function readOr<Value, Fallback>(read: () => Value, fallback: Fallback): Value | Fallback {
  try {
    return read()
  } catch {
    return fallback
  }
}

async function getScreenSources(): Promise<ScreenSource[]> {
  const sources = await desktopCapturer.getSources({ types: ['window', 'screen'], thumbnailSize: THUMBNAIL_SIZE })
  const neverShared = secretWindowSourcePrefixes()
  // If the audio host fails, the sources are still listed, with none marked as silent.
  const silent = await audioHost.silentWindows(sources.map(({ id }) => id)).catch((): string[] => [])
  return sources
    .filter(({ id }) => !neverShared.some((prefix) => id.startsWith(prefix)))
    .map(({ id, name, thumbnail }) => ({ id, name, thumbnail: thumbnail.toDataURL(), isSilent: silent.includes(id) }))
}

function recomputeFocus() {
  pushFocus()
  // `unref` keeps a waiting timer from holding the process open.
  setTimeout(pushFocus, FOCUS_RECHECK_MS).unref()
}

function pushPowerEvents() {
  // Set on suspend and cleared on resume. A resume without a known start reports no sleep, rather
  // than one with a made-up beginning.
  let sleptFrom: number | undefined
  powerMonitor.on('lock-screen', () => {
    sendToRenderer(CH.system.screenLocked, true)
    recomputeFocus()
  })
  powerMonitor.on('unlock-screen', () => {
    sendToRenderer(CH.system.screenLocked, false)
    sendToRenderer(CH.system.woke)
    recomputeFocus()
  })
  powerMonitor.on('suspend', () => {
    sleptFrom = Date.now()
    sendToRenderer(CH.system.sleep, { from: sleptFrom })
    sendToRenderer(CH.system.screenLocked, true)
    sendToRenderer(CH.notify.focusChanged, false)
  })
  powerMonitor.on('resume', () => {
    if (sleptFrom !== undefined) sendToRenderer(CH.system.sleep, { from: sleptFrom, to: Date.now() })
    sleptFrom = undefined
    if (isScreenLocked()) sendToRenderer(CH.system.screenLocked, true)
    sendToRenderer(CH.system.woke)
    recomputeFocus()
  })
}

/** Not every lock is reported as an event. */
function watchLock() {
  let wasLocked = isScreenLocked()
  setInterval(() => {
    // Flipping the remembered state below makes each change push once, not every five seconds.
    if (isScreenLocked() === wasLocked) return
    wasLocked = !wasLocked
    pushFocus()
  }, LOCK_WATCH_MS).unref()
}

export function registerSystemHandlers(): void {
  // `||` makes an empty variable null, just like a missing one.
  const setting = (name: string) => process.env[name] || null

  handle(CH.system.getSignalingUrl, () => setting('PALVORIN_SIGNALING_URL'))
  handle(CH.system.getAutojoin, () => ({ room: setting('PALVORIN_ROOM'), name: setting('PALVORIN_NAME') }))
  handle(CH.system.getScreenSources, getScreenSources)
  handle(CH.system.getAppVersion, () => app.getVersion())
  handle(CH.system.getDeviceLabel, () => readOr(hostname, null))
  // If the idle time can't be read, the person counts as active.
  handle(CH.system.getIdleSeconds, () => readOr(() => powerMonitor.getSystemIdleTime(), 0))
  handle(CH.system.getScreenLocked, isScreenLocked)
  pushPowerEvents()
  watchLock()
}

export function registerScreenAwakeHandlers(): void {
  // Only an exact true holds the screen awake; any other value releases it.
  handle(CH.system.setScreenAwake, (on) => (on === true ? holdScreenAwake() : releaseScreenAwake()))
}

export function registerPopoutHandlers(): void {
  // A title that isn't text becomes an empty one, and the call goes on.
  const asTitle = (value: unknown) => (typeof value === 'string' ? value : '')

  handle(CH.popout.open, (title) => openPopout(asTitle(title)))
  handle(CH.popout.setTitle, (title) => setPopoutTitle(asTitle(title)))
  handle(CH.popout.close, askPopoutToClose)
}
