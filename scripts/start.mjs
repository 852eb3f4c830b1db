// npm start [PROFILE] [SERVER] [links and switches for the client]
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { build } from './bundles.mjs'
import { ensureChromium, findChromium } from './chromium.mjs'
import { canConnect, Failure, main, ROOT } from './commands.mjs'
import { ELECTRON_SWITCHES, ensureElectron } from './electron.mjs'
import { CLIENT_DATA, LOCAL_DATA, LOCAL_PORT, LOCAL_SETTINGS, LOCAL_URL, outFolder } from './local-build.mjs'
import { ensurePackages } from './packages.mjs'

const SERVICE_POLL_MS = 20

const out = outFolder()
/**
 * An empty variable counts as no display, just like a missing one.
 */
const headless = process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY

/** Plain words: PowerShell drops the `--` that npm wants before a switch. */
function readWords(words) {
  const forClient = words.filter((word) => /^(-|palvorin:)/.test(word))
  const servers = words.filter((word) => /^wss?:/.test(word))
  const profiles = words.filter((word) => ![...forClient, ...servers].includes(word))
  for (const several of [profiles, servers])
    if (several.length > 1) throw new Failure(`Name one profile and one server at most, not ${several.join(' and ')}.`)
  const [profile] = profiles
  // Catches an address without its scheme, such as `host:7410`, which would otherwise pass as a
  // profile.
  if (profile && /[:/\\]/.test(profile))
    throw new Failure(`${profile} is neither a name for a profile nor a server's address, which begins with wss://.`)
  return { profile, server: servers[0], forClient }
}

/**
 * Electron needs a display, and finds its bundle through `package.json`.
 * @returns {Promise<string | undefined>} Electron's binary; without one, there is a Chromium.
 */
async function ensurePlatform() {
  // With PALVORIN_OUT the bundle may lie elsewhere than `package.json` says, so Electron isn't
  // tried.
  const electron = headless || process.env.PALVORIN_OUT ? undefined : await ensureElectron()
  if (!electron) await ensureChromium({ headless })
  return electron
}

/**
 * Node sets one of the two when a child ends: the code if it exited, the signal if it was killed.
 */
const isRunning = (child) => child.exitCode === null && child.signalCode === null

/** Returns the service's process if this script started it. */
async function ensureService() {
  if (await canConnect(LOCAL_PORT)) {
    // Returns undefined, so the caller won't stop a service that another terminal owns.
    return void console.log(`Using the local service on ${LOCAL_URL}, which ends with the terminal that started it.`)
  }
  const args = [join(out, 'service/service.mjs'), '--port', String(LOCAL_PORT), '--data', join(LOCAL_DATA, 'service')]
  const service = spawn(process.execPath, args, { stdio: ['ignore', 'inherit', 'inherit'] })
  // The service is ready once its port answers. Checking the process as well ends the wait if it
  // dies first.
  while (!(await canConnect(LOCAL_PORT))) {
    if (!isRunning(service)) throw new Failure("The local service didn't start.")
    await sleep(SERVICE_POLL_MS)
  }
  return service
}

function startClient(electron, { profile, server, forClient }) {
  const args = [ROOT, `--user-data-dir=${CLIENT_DATA}`, ...forClient]
  // Later entries win, so words on the command line override variables already set; a missing word
  // leaves those as they are.
  const env = {
    ...process.env,
    ...(profile && { PALVORIN_PROFILE: profile }),
    ...(server && { PALVORIN_SIGNALING_URL: server }),
  }
  if (electron) return spawn(electron, [...args, ...ELECTRON_SWITCHES], { env, stdio: 'inherit' })
  const runtime = { chromium: findChromium({ headless }), headless, main: join(out, 'main/main.cjs') }
  // The debug port stands before `env`, so one that is already set holds. Otherwise `0` lets `npm
  // run picture` find the headless window.
  return spawn(process.execPath, [join(out, 'runtime/runtime.cjs'), ...args], {
    env: { ...(headless && { PALVORIN_DEBUG_PORT: '0' }), ...env, PALVORIN_RUNTIME: JSON.stringify(runtime) },
    stdio: 'inherit',
  })
}

function explainHeadless(profile) {
  console.log('There is no display, so the window runs headless. To take a picture of it, in another terminal:')
  console.log(`  npm run picture ${profile ? `${profile} ` : ''}window.png`)
}

await main(async () => {
  const wanted = readWords(process.argv.slice(2))
  await ensurePackages()
  // Both need the packages: one may run Electron's installer, the other the bundlers. They don't
  // depend on each other, so they run side by side.
  const [electron] = await Promise.all([ensurePlatform(), build(out, LOCAL_SETTINGS)])

  // Only after the build, which makes the service's own file.
  const service = wanted.server ? undefined : await ensureService()
  const client = startClient(electron, wanted)
  if (headless) explainHeadless(wanted.profile)
  console.log(`Palvorin is starting. Ctrl-C ends it${service ? ', and the local service with it' : ''}.`)

  // Handling the signals keeps this script alive until the client has exited, so that the
  // `finally` below still stops the service.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => client.kill())
  try {
    const [code] = await once(client, 'exit')
    // The code is null when a signal ended the client; that counts as 1.
    process.exitCode = code ?? 1
  } finally {
    service?.kill()
  }
})
