import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, test } from 'vitest'
import { CHANNELS, SAMPLE_RATE } from '../audiocap/format.ts'
import type { Process } from '../contract.ts'
import { type Guest, startGuest } from './start-guest.ts'

const TONE_HZ = 1000

let module: Guest

// A sound server of our own, whose microphone is a tone in another format than the one that is asked for.
beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'palvorin-sound-'))
  const socket = join(folder, 'socket')
  const modules = [
    `module-sine-source frequency=${TONE_HZ} rate=44100`,
    'module-null-sink',
    `module-native-protocol-unix socket=${socket} auth-anonymous=1`,
  ]
  const args = ['-n', '--daemonize=no', '--exit-idle-time=-1', '--use-pid-file=no', '--disable-shm=yes']
  const server = spawn('pulseaudio', [...args, ...modules.flatMap((line) => ['-L', line])], {
    env: { ...process.env, HOME: folder, XDG_RUNTIME_DIR: folder },
    stdio: 'ignore',
  })
  while (!existsSync(socket) && server.exitCode === null) await sleep(20)
  module = await startGuest('audio', { PULSE_SERVER: `unix:${socket}`, PULSE_SOURCE: 'sine_input' })
  return async () => {
    await module.exit()
    server.kill('SIGKILL')
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
})

test('an activated client delivers its sound as 48 kHz stereo floats, also a second time', async () => {
  for (const _ of ['first', 'second']) {
    const samples = (await module.call('record', SAMPLE_RATE)) as number[]
    for (let channel = 0; channel < CHANNELS; channel++) {
      const wave = samples.filter((_, at) => at % CHANNELS === channel)
      const rises = wave.flatMap((sample, at) => (sample > 0 && (wave[at - 1] ?? 1) <= 0 ? at : []))
      // The median, since a busy machine drops a packet now and then.
      const periods = rises.map((at, index) => at - (rises[index - 1] ?? 0)).sort((a, b) => a - b)
      expect(periods[periods.length >> 1]).toBe(SAMPLE_RATE / TONE_HZ)
      expect(Math.max(...wave)).toBeLessThanOrEqual(1)
    }
  }
})

test('where the system refuses process loopback, the module says so and lives on', async () => {
  expect(await module.call('available')).toBe(false)
  expect(await module.call('start', await module.call('pid'), 1)).toBe(0)
  // The system's own refusal, and no crash of the utility process.
  expect(module.output().match(/Activation failed with 0x8/g)).toHaveLength(2)
  expect(await module.call('listApps')).toEqual([])
})

test('every process is listed with its name and its parent', async () => {
  const pid = await module.call('pid')
  // Starts the module's own process, if none runs.
  await module.call('listApps')
  const processes = (await module.call('listProcesses')) as Process[]
  expect(processes.filter((one) => one.pid === pid || one.parentPid === pid).map(({ name }) => name)).toEqual([
    'node.exe',
    'node.exe',
  ])
})
