// Every key of the desktop waits for the hook, and the system takes a slow hook away. So it has a process of its own.
import { join } from 'node:path'
import { type UtilityProcess, utilityProcess } from 'electron'
import type { KeyListener } from '../contract.ts'

export type HookReport = 'live' | Parameters<KeyListener>

const START_TIMEOUT_MS = 15_000
const MAX_RESTARTS = 3

let hook: UtilityProcess | undefined
let watched: readonly number[] = []

export function setWatchedKeys(vks: readonly number[]): void {
  watched = vks
  hook?.postMessage(watched)
}

function launch(listener: KeyListener, restartsLeft: number, onLost?: () => void): Promise<boolean> {
  const child = utilityProcess.fork(join(import.meta.dirname, 'key-hook-process.cjs'), [], { serviceName: 'Key hook' })
  const down = new Set<number>()
  let wasLive = false
  hook = child
  child.postMessage(watched)

  return new Promise((settle) => {
    const giveUp = setTimeout(() => {
      if (hook === child) stopKeyHook()
      settle(false)
    }, START_TIMEOUT_MS)

    child.on('message', (report: HookReport) => {
      // A process that was stopped before it had started could not be killed then.
      if (hook !== child) return void child.kill()
      if (report === 'live') {
        wasLive = true
        clearTimeout(giveUp)
        return settle(true)
      }
      const [vk, isDown] = report
      if (isDown) down.add(vk)
      else down.delete(vk)
      listener(...report)
    })

    child.on('exit', () => {
      clearTimeout(giveUp)
      settle(false)
      // Their releases will never be seen, and a held push-to-talk key would leave the microphone open.
      for (const vk of down) listener(vk, false, true)
      if (hook !== child) return
      hook = undefined
      if (!wasLive) return
      if (restartsLeft === 0) return onLost?.()
      void launch(listener, restartsLeft - 1, onLost).then((live) => live || onLost?.())
    })
  })
}

export function startKeyHook(listener: KeyListener, onLost?: () => void): Promise<boolean> {
  stopKeyHook()
  return launch(listener, MAX_RESTARTS, onLost)
}

export function stopKeyHook(): void {
  hook?.kill()
  hook = undefined
}
