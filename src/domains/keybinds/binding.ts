import { isRecord } from '../../../shared/json.ts'
import {
  acceleratorToVk,
  codeToAccelerator,
  codeToVk,
  isHookableVk,
  isLayoutSensitiveCode,
  layoutCode,
} from '../../../shared/key-codes.ts'

export interface KeyBinding {
  /** Such as `CommandOrControl+Shift+M`. A key that is held has no modifiers. */
  accelerator: string
  /** The virtual key of the key's position, whatever the layout. */
  vk: number
  label: string
  /** The virtual key that the layout gave a held key when it was captured. */
  hookVk?: number
}

/** The app's own Back chord. */
const BACK_ACCELERATOR = 'Alt+Left'

const MODIFIERS = [
  ['ctrlKey', 'CommandOrControl'],
  ['altKey', 'Alt'],
  ['shiftKey', 'Shift'],
  ['metaKey', 'Super'],
] as const

const TOKEN_LABELS = new Map([
  ['CommandOrControl', 'Ctrl'],
  ['Super', 'Win'],
  ['Up', 'Up Arrow'],
  ['Down', 'Down Arrow'],
  ['Left', 'Left Arrow'],
  ['Right', 'Right Arrow'],
])

const formatAccelerator = (accelerator: string): string =>
  accelerator
    .split('+')
    .map((token) => TOKEN_LABELS.get(token) ?? token)
    .join(' + ')

function bindingOf(accelerator: string, vk: number, hookVk: unknown): KeyBinding | null {
  if (accelerator === BACK_ACCELERATOR) return null
  return { accelerator, vk, label: formatAccelerator(accelerator), ...(isHookableVk(hookVk) && { hookVk }) }
}

type KeyPress = Pick<KeyboardEvent, 'code' | 'keyCode' | (typeof MODIFIERS)[number][0]>

/** Null for a key that can't be bound, such as a modifier alone. Without `allowChords`, modifiers are ignored. */
export function captureKey(press: KeyPress, allowChords: boolean): KeyBinding | null {
  const vk = codeToVk(press.code)
  // A key that no accelerator names can still be held.
  const code = layoutCode(press) ?? (allowChords ? undefined : press.code)
  const token = code && codeToAccelerator(code)
  if (!token || vk === undefined) return null
  if (!allowChords) return bindingOf(token, vk, isLayoutSensitiveCode(press.code) ? press.keyCode : undefined)
  const held = MODIFIERS.filter(([flag]) => press[flag]).map(([, name]) => name)
  return bindingOf([...held, token].join('+'), vk, undefined)
}

export function readBinding(stored: unknown): KeyBinding | null {
  if (!isRecord(stored)) return null
  const { accelerator, vk, hookVk } = stored
  return typeof accelerator === 'string' && accelerator && isHookableVk(vk) ? bindingOf(accelerator, vk, hookVk) : null
}

/** The key that sets it off on the person's layout: the key hook's, or else the accelerator's. */
export const holdVkOf = ({ hookVk, accelerator, vk }: KeyBinding): number =>
  isHookableVk(hookVk) ? hookVk : (acceleratorToVk(accelerator) ?? vk)

export const shareKey = (a: KeyBinding, b: KeyBinding): boolean =>
  a.accelerator === b.accelerator || a.vk === b.vk || holdVkOf(a) === holdVkOf(b)
