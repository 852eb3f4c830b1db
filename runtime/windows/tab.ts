// One page of Chromium, and what the DevTools protocol says about it.
import { setTimeout as sleep } from 'node:timers/promises'
import { browserPipe, openWindow } from '../chromium/browser.ts'
import { type DevTools, unlessGone } from '../chromium/pipe.ts'
import { options } from '../options.ts'

/**
 * Both the time between two probes and the time a page has to answer one. At 15 seconds, a page
 * that stops answering is reported 15 to 30 seconds later, depending on how soon the next probe
 * comes.
 */
const HANG_AFTER_MS = options.hangAfterMs ?? 15_000
const RESIZE_AGAIN_MS = 100
/**
 * Serves console calls and log entries alike. What isn't listed, such as `log`, is reported as
 * `info`.
 */
const CONSOLE_LEVELS: Record<string, string> = { error: 'error', assert: 'error', warning: 'warning', debug: 'debug' }

export interface Size {
  width: number
  height: number
}

export type Placement = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/**
 * `mayNavigate` and `mayUnload` must decide synchronously, since their results go straight into
 * the command that lets the page continue.
 */
export interface TabListener {
  console(level: string, message: string): void
  crashed(reason: string, exitCode: number): void
  responsive(responsive: boolean): void
  mayNavigate(url: string): boolean
  mayUnload(): boolean
  closed(): void
}

export interface Tab {
  devTools: DevTools
  resize(size: Size): Promise<void>
  placement(): Promise<Placement>
  place(placement: Placement): Promise<void>
  close(): void
}

function reportConsole(devTools: DevTools, listener: TabListener) {
  // Objects come with a description, plain strings only with a value: `console.log('total', {})`
  // is reported as `total Object`.
  devTools.on('Runtime.consoleAPICalled', ({ type, args }) =>
    listener.console(CONSOLE_LEVELS[type] ?? 'info', args.map((arg) => arg.description ?? String(arg.value)).join(' ')),
  )
  devTools.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) =>
    listener.console('error', `${text} ${exception?.description ?? exception?.value ?? ''}`),
  )
  // Such as what the content policy refused.
  devTools.on('Log.entryAdded', ({ entry }) => {
    if (entry.source === 'security') listener.console(CONSOLE_LEVELS[entry.level] ?? 'info', entry.text)
  })
}

/** Every document is held before anything is asked of the network or the disk. */
function guardNavigation(devTools: DevTools, mainFrameId: string, listener: TabListener) {
  devTools.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    // The protocol keeps the fragment apart from the address, so it is put back before the
    // listener sees it. Documents in other frames continue without a question.
    const refused = frameId === mainFrameId && !listener.mayNavigate(request.url + (request.urlFragment ?? ''))
    unlessGone(
      refused
        ? devTools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : devTools.send('Fetch.continueRequest', { requestId }),
    )
  })
  devTools.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type === 'beforeunload')
      unlessGone(devTools.send('Page.handleJavaScriptDialog', { accept: listener.mayUnload() }))
  })
}

/** A page counts as hanging when it has not answered one probe by the time of the next. */
function watchPulse(devTools: DevTools, listener: TabListener) {
  // Goes from `answered` to `asked` when a probe is sent, and to `hanging` if the next tick still
  // finds it `asked`. No more probes are sent then; the late answer to the last one reports the
  // page as responsive again. A failed probe counts as an answer too.
  let pulse: 'answered' | 'asked' | 'hanging' = 'answered'
  const answered = () => {
    if (pulse === 'hanging') listener.responsive(true)
    pulse = 'answered'
  }
  const timer = setInterval(() => {
    if (pulse === 'hanging') return
    pulse = pulse === 'asked' ? 'hanging' : 'asked'
    if (pulse === 'hanging') listener.responsive(false)
    else devTools.send('Runtime.evaluate', { expression: '0' }).then(answered, answered)
  }, HANG_AFTER_MS)
  return () => clearInterval(timer)
}

/**
 * The browser connection also reports other targets, so each handler compares ids. The handlers
 * have names because the returned function must remove exactly these.
 */
function watchTarget(browser: DevTools, targetId: string, listener: TabListener) {
  const onCrashed = (crash: { targetId: string; status: string; errorCode: number }) => {
    if (crash.targetId === targetId) listener.crashed(crash.status, crash.errorCode)
  }
  // A window that slipped past the page script.
  const onCreated = ({ targetInfo }: { targetInfo: { targetId: string; openerId?: string } }) => {
    if (targetInfo.openerId === targetId)
      unlessGone(browser.send('Target.closeTarget', { targetId: targetInfo.targetId }))
  }
  const onDestroyed = (target: { targetId: string }) => {
    if (target.targetId === targetId) listener.closed()
  }
  browser.on('Target.targetCrashed', onCrashed).on('Target.targetCreated', onCreated)
  browser.on('Target.targetDestroyed', onDestroyed)
  return () => {
    browser.off('Target.targetCrashed', onCrashed).off('Target.targetCreated', onCreated)
    browser.off('Target.targetDestroyed', onDestroyed)
  }
}

/** Chromium refuses to resize a window that is minimised, as a hidden one is on a display, until it is restored. */
function sizer(browser: DevTools, windowId: number) {
  // The newest size asked for, compared by identity. If size A is refused and B is asked for 40 ms
  // later, the loop for A wakes after 100 ms, finds B here and ends without sending A again.
  let wanted: Size
  return async (size: Size) => {
    wanted = size
    while (wanted === size) {
      try {
        return void (await browser.send('Browser.setContentsSize', { windowId, ...size }))
      } catch (error) {
        // Only this refusal is worth another try; any other error goes to the caller.
        if (!String(error).includes('normal state')) throw error
      }
      await sleep(RESIZE_AGAIN_MS)
    }
  }
}

export async function openTab(size: Size, script: Promise<string>, listener: TabListener): Promise<Tab> {
  const { browser, attach } = await browserPipe()
  const targetId = await openWindow(size)
  const [devTools, { windowId }] = await Promise.all([
    attach(targetId),
    browser.send('Browser.getWindowForTarget', { targetId }),
  ])
  // The listeners are in place before the domains are enabled below, so no early event is lost.
  reportConsole(devTools, listener)
  // In Chromium the target id of a page is also the id of its main frame.
  guardNavigation(devTools, targetId, listener)
  const stops = [watchPulse(devTools, listener), watchTarget(browser, targetId, listener)]

  const tab: Tab = {
    devTools,
    resize: sizer(browser, windowId),
    placement: async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds.windowState ?? 'normal',
    async place(windowState) {
      // Chromium maximises only a normal window.
      if (windowState === 'maximized') await tab.place('normal')
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    },
    close() {
      // Stopping first keeps the listener from being told `closed` about a tab that was closed
      // from here.
      for (const stop of stops) stop()
      unlessGone(browser.send('Target.closeTarget', { targetId }))
    },
  }
  await Promise.all([
    devTools.send('Page.enable'),
    devTools.send('Runtime.enable'),
    devTools.send('Log.enable'),
    devTools.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    devTools.send('Emulation.setFocusEmulationEnabled', { enabled: options.headless }),
    devTools.send('Page.addScriptToEvaluateOnNewDocument', { source: await script }),
    tab.resize(size),
  ])
  // By now the page script is registered and documents are held, so the caller's first navigation
  // is subject to both.
  return tab
}
