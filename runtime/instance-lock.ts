import { spawnSync } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { json } from 'node:stream/consumers'
import { NODE } from './options.ts'
import { ownPath } from './paths.ts'

interface SecondStart {
  argv: string[]
  cwd: string
  data: unknown
}

const HAND_OVER = `require('net').connect(process.argv[1]).end(require('fs').readFileSync(0))`

/** The lock is asked for synchronously and sockets aren't, so a short-lived process does the talking. */
const handOver = (socket: string, start: SecondStart) =>
  existsSync(socket) && spawnSync(NODE, ['-e', HAND_OVER, socket], { input: JSON.stringify(start) }).status === 0

/** The lock is a socket that somebody listens on, so a killed copy holds none. */
export function takeInstanceLock(data: unknown, onSecondStart: (start: SecondStart) => void): boolean {
  const socket = ownPath('lock')
  const start = { argv: process.argv, cwd: process.cwd(), data }
  const found = existsSync(socket)
  if (handOver(socket, start)) return false
  if (found) rmSync(socket, { force: true })

  const server = createServer(async (line) => onSecondStart((await json(line)) as SecondStart))
  server.on('error', (error) => console.warn(`[runtime] no instance lock: ${error.message}`))
  if (!server.listen(socket).unref().listening) return !handOver(socket, start)
  process.on('exit', () => rmSync(socket, { force: true }))
  return true
}
