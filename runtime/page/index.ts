// Runs before the page in every document of a window: it gives the bridge script its `electron`,
// and reports what the DevTools protocol doesn't.
import type { PageSetup } from '../bridge/messages.ts'
import { askBeforeClosing, followFocus, reportFocus, reportNewWindows, reportRightClicks } from './gestures.ts'
import { openLine } from './line.ts'
import { guardPermissions } from './permissions.ts'
import { rendererModule } from './renderer-module.ts'
import { reportThemeColor } from './theme-color.ts'

/** Both are put in front of this script by `windows/page-script.ts`. */
declare const setup: PageSetup
declare const preload: (require: (id: string) => unknown, module: object, exports: object, process: object) => void

function start() {
  const line = openLine(setup.address)
  line.tell({ kind: 'began', url: location.href })
  addEventListener('load', () => setTimeout(() => line.tell({ kind: 'loaded' })))
  navigation.addEventListener('currententrychange', () => line.tell({ kind: 'moved', url: location.href }))

  guardPermissions(line, setup.headless)
  reportNewWindows(line)
  reportRightClicks(line)
  reportThemeColor(line)
  if (setup.reportsKeys) addEventListener('keydown', ({ key }) => line.tell({ kind: 'key', key }), { capture: true })
  if (setup.headless) {
    followFocus(line)
  } else {
    reportFocus(line)
    askBeforeClosing()
  }

  const electron = rendererModule(line)
  const load = (id: string) => {
    if (id !== 'electron') throw new Error(`module not found: ${id}`)
    return electron
  }
  const exports = {}
  preload(load, { exports }, exports, { platform: setup.platform, argv: setup.argv, sandboxed: true })
}

if (window === top && location.protocol !== 'chrome-error:') start()
