// Like everything that runs before the packages are installed, this imports none of them.
import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const CONNECT_WITHIN_MS = 2000

export const ROOT = resolve(fileURLToPath(import.meta.url), '../..')

/** An expected failure: its message is shown without a stack. */
export class Failure extends Error {}

/** Runs a script's work; a `Failure` ends it with its message and no stack. */
export async function main(work) {
  try {
    const [major, minor] = process.versions.node.split('.').map(Number)
    if (major < 20 || (major === 20 && minor < 19)) throw new Failure('Palvorin needs Node 20.19 or newer.')
    await work()
  } catch (error) {
    console.error(error instanceof Failure ? error.message : error)
    process.exitCode = 1
  }
}

/** The command line of a package's own program. */
export function tool(packageName, name = packageName) {
  const folder = join(ROOT, 'node_modules', packageName)
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return [process.execPath, join(folder, bin[name] ?? bin)]
}

/**
 * A `quiet` command's output is returned instead of shown.
 * @returns {Promise<{ ok: boolean, output: string }>}
 */
export function run([command, ...args], { env = {}, quiet = false, shell = false } = {}) {
  return new Promise((settle) => {
    const stdio = quiet ? ['ignore', 'pipe', 'pipe'] : 'inherit'
    const child = spawn(command, args, { cwd: ROOT, env: { ...process.env, ...env }, stdio, shell })
    const chunks = []
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (chunk) => chunks.push(chunk))
    child.on('error', (error) => settle({ ok: false, output: error.message }))
    child.on('close', (code) => settle({ ok: code === 0, output: Buffer.concat(chunks).toString() }))
  })
}

/** @returns {Promise<boolean>} */
export const canConnect = (port, host = '127.0.0.1') =>
  new Promise((settle) => {
    const socket = connect({ port, host, timeout: CONNECT_WITHIN_MS })
    const answer = (connected) => {
      socket.destroy()
      settle(connected)
    }
    socket.on('connect', () => answer(true))
    socket.on('timeout', () => answer(false))
    socket.on('error', () => answer(false))
  })
