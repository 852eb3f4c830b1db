import type { KeybindAnswer, KeybindRequest, KeyHold } from '../../bridge/records.ts'
import type { InputCap } from '../../native/contract.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord } from '../../shared/json.ts'
import { acceleratorModifiers, type OwnKeybind } from './input/key-guard.ts'

const MAX_KEYBINDS = 64

interface Dependencies {
  shortcuts(): Pick<Electron.GlobalShortcut, 'register' | 'unregister' | 'unregisterAll'>
  loadInputCap(): InputCap | null
  onAction(action: string): void
  onHold(edge: KeyHold): void
  onHookLost(): void
}

type Press = KeybindRequest['press'][number]

const isVk = (vk: unknown): vk is number => typeof vk === 'number' && Number.isInteger(vk) && vk > 0 && vk < 256

function readPress(entry: unknown): Press[] {
  if (!isRecord(entry)) return []
  const { accelerator, action, vk } = entry
  if (typeof accelerator !== 'string' || typeof action !== 'string') return []
  return [{ accelerator, action, vk: isVk(vk) ? vk : undefined }]
}

function readConfig(config: unknown): KeybindRequest | null {
  if (!isRecord(config) || !Array.isArray(config.press) || !Array.isArray(config.holdVks)) return null
  return {
    press: config.press.flatMap(readPress).slice(0, MAX_KEYBINDS),
    holdVks: config.holdVks.filter(isVk).slice(0, MAX_KEYBINDS),
  }
}

const keysOf = ({ press, holdVks }: KeybindRequest): OwnKeybind[] => [
  ...holdVks.map((vk) => ({ vk, mods: [] })),
  ...press.flatMap(({ vk, accelerator }) => (vk ? { vk, mods: acceleratorModifiers(accelerator) } : [])),
]

/** The person's keybinds, which work while another program is in front. */
export function createKeybindHost({ shortcuts, loadInputCap, onAction, onHold, onHookLost }: Dependencies) {
  let bound: OwnKeybind[] = []
  const registeredAccelerators: string[] = []
  /** While the hook runs or starts. */
  let hook: { cap: InputCap; running: Promise<boolean>; lost(): void } | undefined

  function unregister(accelerator: string) {
    try {
      shortcuts().unregister(accelerator)
    } catch {
      // It is gone either way.
    }
  }

  function register({ accelerator, action }: Press): boolean {
    try {
      if (shortcuts().register(accelerator, () => onAction(action))) return registeredAccelerators.push(accelerator) > 0
      console.warn(`[keybinds] failed to register ${accelerator} (in use?)`)
    } catch (error) {
      console.warn(`[keybinds] invalid accelerator ${accelerator}:`, errorText(error))
    }
    return false
  }

  function startHook(cap: InputCap) {
    const report = (vk: number, down: boolean, synthetic: boolean) =>
      onHold({ vk, down, synthetic: synthetic === true })
    function lost() {
      if (hook !== started) return
      hook = undefined
      onHookLost()
    }
    const started = { cap, running: cap.startKeyHook(report, lost).catch(() => false), lost }
    return started
  }

  function stopHook() {
    hook?.cap.setWatchedKeys([])
    hook?.cap.stopKeyHook()
    hook = undefined
  }

  async function watch(holdVks: number[]): Promise<KeybindAnswer['holdHook']> {
    if (holdVks.length === 0) {
      stopHook()
      return 'none'
    }
    const cap = loadInputCap()
    if (!cap) return 'unavailable'
    hook ??= startHook(cap)
    // Before the wait, so that the newest configuration always sets the keys last.
    cap.setWatchedKeys(holdVks)
    const awaited = hook
    if (await awaited.running) return 'live'
    if (hook === awaited) hook = undefined
    return 'unavailable'
  }

  return {
    /** The keys that remote control must not press. */
    ownKeybinds: (): readonly OwnKeybind[] => bound,

    async setConfig(received: unknown): Promise<KeybindAnswer> {
      const config = readConfig(received)
      if (!config) return { holdHook: 'none' }
      bound = keysOf(config)
      registeredAccelerators.splice(0).forEach(unregister)
      const refused = config.press.filter((press) => press.accelerator && !register(press))
      return { holdHook: await watch(config.holdVks), refused: refused.map(({ accelerator }) => accelerator) }
    },

    /** The system takes away a hook that answered late, as around a sleep, and tells nobody. */
    async renewHook() {
      const old = hook
      if (!old || !(await old.running) || hook !== old) return
      const renewed = startHook(old.cap)
      hook = renewed
      if (!(await renewed.running)) renewed.lost()
    },

    teardown() {
      shortcuts().unregisterAll()
      stopHook()
    },
  }
}
