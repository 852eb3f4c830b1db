// node utility.cjs <module> [arguments]: runs the module with the `process.parentPort` of a utility process.
import { createRequire } from 'node:module'
import { serveEmitter } from '../events.ts'

const parentPort = serveEmitter<Electron.ParentPort>('parentPort', {
  postMessage: (message) => void process.send?.(message),
})

Object.assign(process, { type: 'utility', parentPort })
process.on('message', (data) => parentPort.emit('message', { data, ports: [] }))
process.on('disconnect', () => process.exit())

process.argv.splice(1, 1)
createRequire(__filename)(String(process.argv[1]))
