import { useEffect, useState } from 'react'
import { useSameRecord, useStable } from '../../ground/state/latest.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore, type Store, useOnce, useStore } from '../../ground/state/store.ts'
import type { KeyBinding } from './binding.ts'
import {
  DEFAULT_KEYBINDS,
  type InputMode,
  type KeybindAction,
  type KeybindConfig,
  loadKeybinds,
  saveKeybinds,
  withBinding,
} from './config.ts'
import { useHeld } from './use-held.ts'
import { pttWarning, usePttWarning } from './use-ptt-warning.ts'
import { useRegistration } from './use-registration.ts'

/** The same record for as long as nothing in it changes. */
export interface Keybinds {
  prefs: KeybindConfig
  /** Takes the key from any other action that has it. Null unbinds. */
  setBinding(action: KeybindAction, binding: KeyBinding | null): void
  setInputMode(mode: InputMode): void
  /** Also switches push to talk off. */
  resetDefaults(): void
  /** While on, the shortcuts do nothing and the page receives their keys. */
  suspendShortcuts(on: boolean): void
  pttHeld: boolean
  pushToMuteHeld: boolean
  /** The input mode is push to talk. */
  pttHoldActive: boolean
  /** The key is bound and in use, but nothing watches it. */
  pttUnavailable: boolean
  pushToMuteUnavailable: boolean
  /** Bound, but the system did not grant the shortcut: pressing it does nothing. */
  refusedActions: readonly KeybindAction[]
}

// The main process shows and hides the window by itself.
const ANYWHERE = ['toggleMute', 'toggleDeafen', 'openSettings'] as const satisfies KeybindAction[]
const IN_CALL = [...ANYWHERE, 'toggleCamera', 'toggleShare', 'leaveCall'] as const satisfies KeybindAction[]

/** A shortcut without its handler does nothing. */
type KeybindOptions = { inCall: boolean } & Partial<Record<(typeof IN_CALL)[number], () => void>>

function changesOf(store: Store<KeybindConfig>) {
  const take = (config: KeybindConfig) => {
    saveKeybinds(config)
    store.set(config)
  }
  return {
    setBinding: (action, binding) => take(withBinding(store.get(), action, binding)),
    setInputMode: (inputMode) => take(patched(store.get(), { inputMode })),
    resetDefaults: () => take(DEFAULT_KEYBINDS),
  } satisfies Partial<Keybinds>
}

/** The global shortcuts and the keys that are held to talk or to mute. The root calls it once. */
export function useKeybinds({ inCall, ...handlers }: KeybindOptions): Keybinds {
  const store = useOnce(() => createStore(loadKeybinds()))
  const changes = useOnce(() => changesOf(store))
  const prefs = useStore(store)
  const [suspended, suspendShortcuts] = useState(false)
  const { hookDown, refusedActions } = useRegistration(prefs, suspended)

  const onPress = useStable((name: string) => {
    const action = (inCall ? IN_CALL : ANYWHERE).find((allowed) => allowed === name)
    if (action) handlers[action]?.()
  })
  useEffect(() => window.palvorin?.keybinds.onAction(onPress), [onPress])

  const pttHoldActive = prefs.inputMode === 'ptt'
  const talkKey = pttHoldActive ? prefs.bindings.pushToTalk : undefined
  const muteKey = prefs.bindings.pushToMute
  const pttHeld = useHeld('pushToTalk', hookDown ? undefined : talkKey)
  const pushToMuteHeld = useHeld('pushToMute', hookDown ? undefined : muteKey)
  usePttWarning(inCall ? pttWarning(prefs, hookDown) : null, changes.setInputMode)

  return useSameRecord({
    prefs,
    ...changes,
    suspendShortcuts,
    pttHeld,
    pushToMuteHeld,
    pttHoldActive,
    pttUnavailable: hookDown && talkKey !== undefined,
    pushToMuteUnavailable: hookDown && muteKey !== undefined,
    refusedActions,
  })
}
