// node runtime.cjs <folder of package.json> [arguments], with the options as JSON in PALVORIN_RUNTIME.
import Module, { createRequire } from 'node:module'
import { basename, dirname, join, resolve } from 'node:path'
import { app } from './app.ts'
import { offerDesk } from './desk.ts'
import { electron } from './electron.ts'
import { audiocap } from './native/audiocap.ts'
import { inputcap } from './native/inputcap.ts'
import { NODE, options, playsNativeModules } from './options.ts'
import { appPath, manifest } from './paths.ts'

/**
 * The first three arguments are Node, the runtime and the program's folder. With an exe the
 * program sees [exe, ...args], as when packaged, and otherwise [NODE, appPath, ...args]. The
 * platform is read-only, so it has to be redefined.
 */
function dressProcess() {
  const { exe, platform } = options
  const args = process.argv.slice(3)
  process.argv = exe ? [exe, ...args] : [NODE, appPath, ...args]
  process.execPath = exe ?? NODE
  Object.assign(process, { type: 'browser', defaultApp: !exe, resourcesPath: join(dirname(exe ?? NODE), 'resources') })
  if (platform) Object.defineProperty(process, 'platform', { value: platform })
}

function serveModules() {
  const played = new Map(
    Object.entries(playsNativeModules ? { 'audiocap.cjs': audiocap, 'inputcap.cjs': inputcap } : {}),
  )
  const load = Module.prototype.require
  // Played native modules are matched by file name alone, whatever folder the program asks for.
  // Other requests keep their `this`, from which relative paths are resolved.
  Module.prototype.require = function (id: string) {
    return id === 'electron' ? electron : (played.get(basename(id)) ?? load.call(this, id))
  }
}

// Both must be done before the program is loaded below, since it may read process or require
// electron in its first lines.
dressProcess()
serveModules()
if (options.played) offerDesk()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.quit())
// The platform lives until it is told to quit, with or without windows.
setInterval(() => {}, 2 ** 30)

try {
  createRequire(__filename)(resolve(appPath, options.main ?? manifest.main))
} catch (error) {
  console.error('The program threw while it loaded:', error)
  app.exit(1)
}
