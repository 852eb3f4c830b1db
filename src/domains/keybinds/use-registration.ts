// Tells the main process which keys to watch, and keeps its answer.
import { useEffect, useMemo, useState } from 'react'
import type { KeybindAnswer, KeybindRequest } from '../../../bridge/records.ts'
import { setReservedKeybindVks } from '../../ground/ui/overlay/index.ts'
import { holdVkOf } from './binding.ts'
import { boundActions, isHoldAction, isKeybindAction, type KeybindConfig } from './config.ts'

/** `reserved` are the keys that act alone, and so must not start typing. */
function keysOf({ bindings, inputMode }: KeybindConfig) {
  const request: KeybindRequest = { press: [], holdVks: [] }
  const reserved: number[] = []
  for (const [action, binding] of boundActions(bindings)) {
    const { accelerator, vk } = binding
    if (isHoldAction(action, inputMode)) {
      request.holdVks.push(holdVkOf(binding))
      reserved.push(vk)
    } else if (action !== 'pushToTalk') {
      request.press.push({ accelerator, action, vk: holdVkOf(binding) })
      if (!accelerator.includes('+')) reserved.push(vk)
    }
  }
  return { request, reserved }
}

const holdKeysOf = (vks: number[]) => [...new Set(vks)].sort((a, b) => a - b).join(',')

/** Without an answer, no key works. */
async function register(request: KeybindRequest): Promise<KeybindAnswer> {
  const answer = await window.palvorin?.keybinds
    .setConfig(request)
    .catch((error) => console.warn('[keybinds] could not register the keys', error))
  return answer ?? { holdHook: 'unavailable', refused: request.press.map(({ accelerator }) => accelerator) }
}

/** While `suspended`, no shortcut is registered: the system would keep its key from the page. */
export function useRegistration(config: KeybindConfig, suspended: boolean) {
  const { request, reserved } = useMemo(() => keysOf(config), [config])
  const [answer, setAnswer] = useState<KeybindAnswer & { holdKeys: string }>()

  useEffect(() => setReservedKeybindVks(reserved), [reserved])

  useEffect(() => {
    let newest = true
    void register(suspended ? { ...request, press: [] } : request).then((given) => {
      if (newest && !suspended) setAnswer({ ...given, holdKeys: holdKeysOf(request.holdVks) })
    })
    return () => {
      newest = false
    }
  }, [request, suspended])

  useEffect(
    () => window.palvorin?.keybinds.onHookLost(() => setAnswer((held) => held && { ...held, holdHook: 'unavailable' })),
    [],
  )

  const refusedActions = useMemo(
    () =>
      request.press
        .filter(({ accelerator }) => answer?.refused?.includes(accelerator))
        .map(({ action }) => action)
        .filter(isKeybindAction),
    [request, answer],
  )

  // An answer about other keys says nothing of these.
  const hookDown = answer?.holdKeys === holdKeysOf(request.holdVks) && answer.holdHook !== 'live'
  return { hookDown, refusedActions }
}
