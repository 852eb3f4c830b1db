import { isRecord } from '../../../shared/json.ts'
import { codeToAccelerator, codeToVk, isHookableVk, isLayoutSensitiveCode } from '../../../shared/key-codes.ts'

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
  const token = codeToAccelerator(press.code)
  const vk = codeToVk(press.code)
  if (token === undefined || vk === undefined) return null
  if (!allowChords) return bindingOf(token, vk, isLayoutSensitiveCode(press.code) ? press.keyCode : undefined)
  const held = MODIFIERS.filter(([flag]) => press[flag]).map(([, name]) => name)
  return bindingOf([...held, token].join('+'), vk, undefined)
}

export function readBinding(stored: unknown): KeyBinding | null {
  if (!isRecord(stored)) return null
  const { accelerator, vk, hookVk } = stored
  return typeof accelerator === 'string' && accelerator && isHookableVk(vk) ? bindingOf(accelerator, vk, hookVk) : null
}

/** The key that the key hook watches. */
export const holdVkOf = ({ hookVk, vk }: KeyBinding): number => (isHookableVk(hookVk) ? hookVk : vk)

export const shareKey = (a: KeyBinding, b: KeyBinding): boolean =>
  a.accelerator === b.accelerator || a.vk === b.vk || holdVkOf(a) === holdVkOf(b)
