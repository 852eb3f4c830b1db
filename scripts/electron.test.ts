/*
 * Starts `ensureElectron` in separate Node processes and compares what they print on a first start
 * and on the next. Every case gives a throwaway project an `electron` package whose install script
 * either leaves a shell script as the binary or throws. Both starts share that project, so what
 * the first leaves on disk decides what the second does.
 */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { testFolder } from '../main/test-folder.ts'

/** Leaves what the installer of the `electron` package does, with a played binary. */
const installing = (binary: string) => `
  const fs = require('node:fs')
  fs.mkdirSync(__dirname + '/dist')
  fs.writeFileSync(__dirname + '/dist/electron', ${JSON.stringify(`#!/bin/sh\n${binary}\n`)}, { mode: 0o755 })
  fs.writeFileSync(__dirname + '/path.txt', 'electron')`

/**
 * Listens without ever answering: the network check before a download needs only an accepted
 * connection.
 */
async function playMirror() {
  const server = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
}

/** A fresh checkout whose `electron` package brings this installer. */
function checkout(installer: string): string {
  const project = testFolder()
  const electron = join(project, 'node_modules/electron')
  // The scripts take their root from where they lie, so these copies look for `node_modules` in
  // the new project.
  cpSync(import.meta.dirname, join(project, 'scripts'), { recursive: true })
  mkdirSync(electron, { recursive: true })
  writeFileSync(join(electron, 'package.json'), JSON.stringify({ bin: { 'install-electron': 'install.js' } }))
  writeFileSync(join(electron, 'install.js'), installer)
  return project
}

const ENSURE =
  "import('./scripts/electron.mjs').then((it) => it.ensureElectron()).then((found) => console.log(!!found))"

// After a failed library check the binary is still on disk, so the second start skips the
// installer. After a failed download nothing is, so it installs again.
test.runIf(process.platform === 'linux').each([
  ['works', installing('exit 0'), ['Installing Electron…\ntrue\n', 'true\n']],
  [
    'lacks a library',
    installing('exit 127'),
    [/^Installing Electron…\nElectron doesn't start .*\nfalse\n$/, /^Electron doesn't start .*\nfalse\n$/],
  ],
  [
    "can't be downloaded",
    "throw 'checksum mismatch'",
    Array(2).fill(/^Installing Electron…\nElectron couldn't be installed .*\nfalse\n$/),
  ],
])('the first start and the next, when Electron %s', async (_, installer, outputs) => {
  const env = { ...process.env, ELECTRON_MIRROR: await playMirror() }
  const cwd = checkout(installer)
  for (const output of outputs) {
    const { stdout } = await promisify(execFile)(process.execPath, ['-e', ENSURE], { cwd, env })
    expect(stdout).toEqual(typeof output === 'string' ? output : expect.stringMatching(output))
  }
})
