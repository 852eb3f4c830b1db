import { mkdirSync } from 'node:fs'
import { app, dialog, Menu } from 'electron'
import { systemClock } from '../shared/clock.ts'
import { APP_USER_MODEL_ID, LINK_SCHEME } from '../shared/product.ts'
import { closeInputGate, stopAllAudio, teardownKeybinds } from './calls/index.ts'
import { initLogger } from './diagnostics/index.ts'
import { closeAllFiles, hasUnfinishedFiles, savedCopies } from './files/index.ts'
import { registerAllHandlers } from './handlers/index.ts'
import { log } from './log.ts'
import { repairLoginItem } from './login-item.ts'
import { getWindow, markQuitting, quit, showAndFocus } from './main-window.ts'
import { closeAllMediaWrites } from './media/index.ts'
import { closeNotifications, handleProtocolArgs, onSecondInstance } from './notifications/index.ts'
import { closePopout } from './popout.ts'
import { clearCopiedCodeOnQuit } from './secret/index.ts'
import { hasUnwrittenSecrets, secretsSettled } from './session/index.ts'
import { preventDictionaryDownloads, registerPageScheme, servePages, warmUpPageServer } from './shell/pages.ts'
import { userDataDirOf } from './shell/profile.ts'
import { releaseScreenAwake } from './shell/screen-awake.ts'
import { endsWithin, runSteps, type Step } from './shell/steps.ts'
import { createTray } from './tray.ts'
import { installOnQuit, installStagedAtLaunch, setupAutoUpdate, teardownUpdate } from './update/index.ts'
import { createWindow } from './window.ts'

/** A start from the sources must not pass for the installed program, in the taskbar or when Windows starts. */
const DEVELOPMENT_ID = `${APP_USER_MODEL_ID}.development`

/** Long enough for a slow disk; a secret store that hangs must not keep the program alive. */
const QUIT_WAIT_MS = 3000

/** An installer that is started while the system shuts down would be killed halfway. */
let systemIsShuttingDown = false

const QUIT_STEPS: readonly Step[] = [
  ['copied code', clearCopiedCodeOnQuit],
  ['screen-awake', releaseScreenAwake],
  ['keybinds', teardownKeybinds],
  ['native audio', stopAllAudio],
  ['input gate', closeInputGate],
  ['install on quit', () => systemIsShuttingDown || installOnQuit()],
  ['update timers', teardownUpdate],
  ['pop-out', closePopout],
  ['notifications', closeNotifications],
  ['files', closeAllFiles],
  ['copies', savedCopies.endCopies],
  ['media writes', closeAllMediaWrites],
  ['secrets', secretsSettled],
]

function start() {
  const profile = process.env.PALVORIN_PROFILE ?? ''
  // Read before the name is set, so that a new name never moves a person's sign-in, keys and media.
  const userDataDir = userDataDirOf(app.getPath('userData'), profile)
  if (!userDataDir) return refuseProfile(profile)

  app.setName('Palvorin')
  mkdirSync(userDataDir, { recursive: true })
  app.setPath('userData', userDataDir)
  initLogger({ userDataDir, appVersion: app.getVersion(), isPackaged: app.isPackaged })
  registerPageScheme()
  listenToLifecycle()

  // The lock is the folder's: profiles run side by side, but two copies of one would overwrite each other's keys.
  if (!app.requestSingleInstanceLock()) return app.quit()
  app.on('second-instance', (_event, commandLine) => onSecondInstance(commandLine))
  void app.whenReady().then(whenReady)
}

async function whenReady() {
  preventDictionaryDownloads()
  servePages()
  if (process.platform === 'win32') app.setAppUserModelId(app.isPackaged ? APP_USER_MODEL_ID : DEVELOPMENT_ID)
  if (app.isPackaged) app.setAsDefaultProtocolClient(LINK_SCHEME)
  Menu.setApplicationMenu(null)
  repairLoginItem()
  registerAllHandlers()
  if (await installStagedAtLaunch()) return
  createWindow()
  warmUpPageServer()
  createTray()
  setupAutoUpdate()
  handleProtocolArgs(process.argv)
  // macOS: a click on the Dock icon.
  app.on('activate', () => (getWindow() ? showAndFocus() : createWindow()))
}

function listenToLifecycle() {
  app.on('child-process-gone', (_event, { type, reason, exitCode }) => {
    if (reason === 'clean-exit') return
    log('warn', `child-process-gone: ${type} ${reason} (exit ${exitCode}) — logged, not reported`)
  })
  app.on('window-all-closed', () => {
    if (process.platform !== 'darwin') app.quit()
  })
  app.on('before-quit', markQuitting)
  app.on('will-quit', onWillQuit)
  app.on('browser-window-created', (_event, window) => window.on('query-session-end', onQuerySessionEnd))
}

/** At shutdown, Windows ends the process without 'will-quit'. Asked to wait, it goes on once the program has quit. */
function onQuerySessionEnd(event: Electron.Event) {
  if (!hasUnwrittenSecrets() && !hasUnfinishedFiles()) return
  event.preventDefault()
  systemIsShuttingDown = true
  quit()
}

let quitSteps: 'to-do' | 'running' | 'done' = 'to-do'

async function onWillQuit(event: Electron.Event) {
  if (quitSteps === 'done') return
  event.preventDefault()
  if (quitSteps === 'running') return
  quitSteps = 'running'
  const ended = await endsWithin(QUIT_WAIT_MS, runSteps('quit', QUIT_STEPS), systemClock)
  if (!ended) log('warn', `quit: gave up waiting for writes after ${QUIT_WAIT_MS} ms`)
  quitSteps = 'done'
  // The runtime ignores a quit that comes before it has seen this one cancelled.
  setImmediate(() => app.quit())
}

function refuseProfile(profile: string) {
  const reason = `PALVORIN_PROFILE must be one plain folder name, not ${JSON.stringify(profile)}.`
  console.error(reason)
  dialog.showErrorBox('Palvorin', reason)
  app.exit(1)
}

start()
