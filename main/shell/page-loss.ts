import { type BrowserWindow, dialog, type RenderProcessGoneDetails } from 'electron'
import { systemClock } from '../../shared/clock.ts'
import { closeInputGate, stopAllAudio } from '../calls/index.ts'
import { writeCrashReport } from '../diagnostics/index.ts'
import { closeAllFiles } from '../files/index.ts'
import { getPage, isQuitting, quit } from '../main-window.ts'
import { onRendererGone } from '../notifications/index.ts'
import { closePopout } from '../popout.ts'
import { endSecretDialogs, noteCaptureEnded, noteMainDocumentGone } from '../secret/index.ts'
import { rearmCallActiveOnRendererLoss } from '../update/index.ts'
import { createRecovery, isRendererCrash } from './recovery.ts'
import { releaseScreenAwake } from './screen-awake.ts'
import { runSteps, type Step } from './steps.ts'

const WHEN_GONE: readonly Step[] = [
  ['capture', noteCaptureEnded],
  ['native audio', stopAllAudio],
  ['notifications', onRendererGone],
  ['call-active', rearmCallActiveOnRendererLoss],
  ['screen-awake', releaseScreenAwake],
]

const WHEN_CRASHED: readonly Step[] = [
  ['input gate', closeInputGate],
  ['pop-out', closePopout],
]

async function askPerson() {
  const { response } = await dialog.showMessageBox({
    type: 'error',
    title: 'Palvorin',
    message: 'Palvorin keeps crashing',
    detail:
      'It stopped working several times in the last few minutes, so it was not restarted again automatically. ' +
      'You are offline until it reloads.',
    buttons: ['Reload', 'Quit Palvorin'],
    defaultId: 0,
    cancelId: 1,
    noLink: true,
  })
  return response === 0 ? 'reload' : 'quit'
}

const recoverRenderer = createRecovery({
  clock: systemClock,
  canReload: () => !isQuitting() && getPage() !== null,
  reload: () => getPage()?.reload(),
  askPerson,
  quit,
})

function onPageGone({ reason, exitCode }: RenderProcessGoneDetails) {
  void runSteps('renderer gone', WHEN_GONE)
  if (!isRendererCrash(reason)) return
  void runSteps('renderer gone', WHEN_CRASHED)
  writeCrashReport({ kind: 'render-process-gone', message: `renderer gone: ${reason}`, details: { reason, exitCode } })
  recoverRenderer(reason)
}

/** Releases what a page held when it crashes, hangs or is replaced, and reloads a crashed page. */
export function watchForPageLoss(window: BrowserWindow): void {
  const page = window.webContents
  page.on('render-process-gone', (_event, details) => onPageGone(details))
  page.on('unresponsive', rearmCallActiveOnRendererLoss)
  page.on('unresponsive', () => writeCrashReport({ kind: 'unresponsive', message: 'renderer became unresponsive' }))
  page.on('did-fail-load', (_event, _code, _description, _url, isMainFrame) => {
    if (isMainFrame) releaseScreenAwake()
  })
  page.on('did-navigate', () => {
    const showedLinkCode = noteMainDocumentGone()
    if (showedLinkCode && !window.isDestroyed()) window.setContentProtection(false)
    onRendererGone()
    releaseScreenAwake()
    // The new document knows nothing of what the old one had open, and would never end it.
    stopAllAudio()
    closeInputGate()
    closePopout()
    endSecretDialogs()
    void closeAllFiles()
  })
  window.on('closed', onRendererGone)
  window.on('closed', releaseScreenAwake)
}
