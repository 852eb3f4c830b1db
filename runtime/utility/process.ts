import { fork } from 'node:child_process'
import { join } from 'node:path'
import { serveEmitter } from '../events.ts'
import { serve } from '../serve.ts'

/** Read as this loads: a packaged program is later shown another. */
const NODE = process.execPath

/** A utility process is a Node process that runs `child.ts`. Ports can't be handed to it. */
export const utilityProcess = serve<typeof Electron.UtilityProcess>('utilityProcess', {
  fork(modulePath, args = []) {
    const child = fork(join(__dirname, 'utility.cjs'), [modulePath, ...args], {
      execPath: NODE,
      execArgv: [],
      serialization: 'advanced',
    })
    const served: Electron.UtilityProcess = serveEmitter<Electron.UtilityProcess>('UtilityProcess', {
      pid: child.pid,
      // A message to a process that has ended is dropped.
      postMessage: (message) => void child.send(message, () => {}),
      kill: () => child.kill(),
    })
    child.on('spawn', () => served.emit('spawn'))
    child.on('message', (message) => served.emit('message', message))
    child.on('exit', (code) => served.emit('exit', code ?? 1))
    return served
  },
})
