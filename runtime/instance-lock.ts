import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { json } from 'node:stream/consumers'
import { NODE } from './options.ts'
import { ownPath } from './paths.ts'
import { announce } from './system/announce.ts'

interface SecondStart {
  argv: string[]
  cwd: string
  data: unknown
}

/** The machine's own, read before a test plays another. Its sockets are pipes, which end with their process. */
const onWindows = process.platform === 'win32'

function socketPath(): string {
  const file = ownPath('lock')
  return onWindows ? `\\\\.\\pipe\\${createHash('sha256').update(file).digest('hex')}` : file
}

const HAND_OVER = `require('net').connect(process.argv[1]).end(require('fs').readFileSync(0))`

/** The lock is asked for synchronously and sockets aren't, so a short-lived process does the talking. */
function handOver(socket: string, start: SecondStart): boolean {
  if (!onWindows && !existsSync(socket)) return false
  if (spawnSync(NODE, ['-e', HAND_OVER, socket], { input: JSON.stringify(start) }).status !== 0) return false
  announce('This client is open already, and was asked to come forward.')
  return true
}

/** The lock is a socket that somebody listens on, so a killed copy holds none. */
export function takeInstanceLock(data: unknown, onSecondStart: (start: SecondStart) => void): boolean {
  const socket = socketPath()
  const start = { argv: process.argv, cwd: process.cwd(), data }
  const found = !onWindows && existsSync(socket)
  if (handOver(socket, start)) return false
  if (found) rmSync(socket, { force: true })

  const server = createServer(async (line) => onSecondStart((await json(line)) as SecondStart))
  server.on('error', (error) => console.warn(`[runtime] no instance lock: ${error.message}`))
  if (!server.listen(socket).unref().listening) return !handOver(socket, start)
  if (!onWindows) process.on('exit', () => rmSync(socket, { force: true }))
  return true
}
