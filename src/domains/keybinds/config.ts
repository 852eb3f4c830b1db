/*
 * Defines the actions that can have a key, their defaults, the rule that one key serves one
 * action, and the stored form of it all. Stored data is checked on the way in: each binding is
 * read by itself, then `boundActions` drops unknown names. Changes return a new config, and saving
 * it is left to the caller.
 */
import { isRecord } from '../../../shared/json.ts'
import { read, readStored, SK, writeStored } from '../../ground/prefs/index.ts'
import { type KeyBinding, readBinding, shareKey } from './binding.ts'

/**
 * Both the type and the run-time check derive from this list, so a name added here is also
 * accepted from storage.
 */
const ACTIONS = [
  'pushToTalk',
  'toggleMute',
  'toggleDeafen',
  'pushToMute',
  'toggleCamera',
  'toggleShare',
  'leaveCall',
  'showWindow',
  'openSettings',
] as const

export type KeybindAction = (typeof ACTIONS)[number]

/** Voice activity, or push to talk. */
export type InputMode = 'voice' | 'ptt'

type Bindings = Partial<Record<KeybindAction, KeyBinding>>

export interface KeybindConfig {
  bindings: Bindings
  inputMode: InputMode
}

export const DEFAULT_KEYBINDS: KeybindConfig = {
  bindings: { toggleMute: { accelerator: 'F8', vk: 119, label: 'F8' } },
  inputMode: 'voice',
}

/**
 * In voice mode `pushToTalk` is not a held key, though its binding is kept.
 */
export const isHoldAction = (action: KeybindAction, mode: InputMode): boolean =>
  action === 'pushToMute' || (action === 'pushToTalk' && mode === 'ptt')

export const isKeybindAction = (name: string): name is KeybindAction => ACTIONS.some((action) => action === name)

/** The bound actions in the record's order, without those that this version doesn't know. */
export const boundActions = (bindings: Record<string, KeyBinding | undefined>) =>
  Object.entries(bindings).flatMap(([action, binding]) =>
    binding && isKeybindAction(action) ? [[action, binding] as const] : [],
  )

/** One key drives one action: whichever had this key loses it. Null unbinds. */
export function withBinding(config: KeybindConfig, action: KeybindAction, binding: KeyBinding | null): KeybindConfig {
  // The action's own old binding goes too, so a rebound action moves to the end of the order.
  const kept = boundActions(config.bindings).filter(
    ([other, its]) => other !== action && !(binding && shareKey(its, binding)),
  )
  return { ...config, bindings: Object.fromEntries(binding ? [...kept, [action, binding]] : kept) }
}

const soundBindings = read.mapOf((stored) => readBinding(stored) ?? undefined)

const keybindConfig = read.recordOf<KeybindConfig>({
  // An empty record stays empty, so someone who unbound everything doesn't get F8 back.
  bindings: (stored) =>
    isRecord(stored) ? Object.fromEntries(boundActions(soundBindings(stored))) : DEFAULT_KEYBINDS.bindings,
  inputMode: read.oneOf(['voice', 'ptt'], DEFAULT_KEYBINDS.inputMode),
})

export const loadKeybinds = () => readStored(SK.keybinds, keybindConfig)
export const saveKeybinds = (config: KeybindConfig) => writeStored(SK.keybinds, config)
