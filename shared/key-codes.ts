// Physical keys, by the `code` of a keyboard event. A virtual key here is the one that a US layout gives that place.

/** A key without a token can't be part of an accelerator. */
type Key = readonly [code: string, vk: number, token?: string]

const DIGITS = [...'0123456789']
const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']

const MODIFIER_KEYS: Key[] = [
  ['ShiftLeft', 160],
  ['ShiftRight', 161],
  ['ControlLeft', 162],
  ['ControlRight', 163],
  ['AltLeft', 164],
  ['AltRight', 165],
  ['MetaLeft', 91],
  ['MetaRight', 92],
]

/** What these type, and so their virtual key, depends on the keyboard layout. */
const CHARACTER_KEYS: Key[] = [
  ...DIGITS.map((digit, index): Key => [`Digit${digit}`, 48 + index, digit]),
  ...LETTERS.map((letter, index): Key => [`Key${letter}`, 65 + index, letter]),
  ['Semicolon', 186, ';'],
  ['Equal', 187, '='],
  ['Comma', 188, ','],
  ['Minus', 189, '-'],
  ['Period', 190, '.'],
  ['Slash', 191, '/'],
  ['Backquote', 192, '`'],
  ['BracketLeft', 219, '['],
  ['Backslash', 220, '\\'],
  ['BracketRight', 221, ']'],
  ['Quote', 222, "'"],
]

const NAVIGATION_KEYS: Key[] = [
  ['PageUp', 33, 'PageUp'],
  ['PageDown', 34, 'PageDown'],
  ['End', 35, 'End'],
  ['Home', 36, 'Home'],
  ['ArrowLeft', 37, 'Left'],
  ['ArrowUp', 38, 'Up'],
  ['ArrowRight', 39, 'Right'],
  ['ArrowDown', 40, 'Down'],
  ['Insert', 45, 'Insert'],
  ['Delete', 46, 'Delete'],
]

const KEYS: Key[] = [
  ...MODIFIER_KEYS,
  ...CHARACTER_KEYS,
  ...NAVIGATION_KEYS,
  ...Array.from({ length: 12 }, (_, index): Key => [`F${index + 1}`, 112 + index, `F${index + 1}`]),
  ...DIGITS.map((digit, index): Key => [`Numpad${digit}`, 96 + index, `num${digit}`]),
  ['NumpadMultiply', 106, 'nummult'],
  ['NumpadAdd', 107, 'numadd'],
  ['NumpadSubtract', 109, 'numsub'],
  ['NumpadDecimal', 110, 'numdec'],
  ['NumpadDivide', 111, 'numdiv'],
  ['NumpadEnter', 13, 'Enter'],
  ['Backspace', 8, 'Backspace'],
  ['Tab', 9, 'Tab'],
  ['Enter', 13, 'Enter'],
  ['Pause', 19],
  ['CapsLock', 20],
  ['Escape', 27, 'Escape'],
  ['Space', 32, 'Space'],
]

const codesOf = (keys: Key[]) => keys.map(([code]) => code)

const CODE_TO_VK = new Map(KEYS.map(([code, vk]) => [code, vk]))
const VK_TO_CODE = new Map(KEYS.map(([code, vk]) => [vk, code]))
const CODE_TO_ACCEL = new Map(KEYS.map(([code, , token]) => [code, token]))
const ACCEL_TO_VK = new Map(KEYS.map(([, vk, token]) => [token, vk]))
const LAYOUT_SENSITIVE_CODES = new Set(codesOf(CHARACTER_KEYS))
const EXTENDED_CODES = new Set([
  ...codesOf(NAVIGATION_KEYS),
  'NumpadEnter',
  'NumpadDivide',
  'ControlRight',
  'AltRight',
  'MetaLeft',
  'MetaRight',
])

/** Control and Alt of no particular side, and Print Screen. */
const SPECIAL_KEY_ONLY_VKS = [17, 18, 44]
/** The input method's processing key and the packet key name no physical key. */
const PLACELESS_VKS = [229, 231]

/** The keys that remote control may press. */
export const INJECTABLE_VKS: ReadonlySet<number> = new Set([...CODE_TO_VK.values(), ...SPECIAL_KEY_ONLY_VKS])

export const codeToVk = (code: string): number | undefined => CODE_TO_VK.get(code)

export const codeToAccelerator = (code: string): string | undefined => CODE_TO_ACCEL.get(code)

/** The key that the system waits for, whatever its place. */
export const acceleratorToVk = (accelerator: string): number | undefined =>
  ACCEL_TO_VK.get(accelerator.split('+').at(-1))

/** Whether the key is injected with the extended-key flag. */
export const isExtendedCode = (code: string): boolean => EXTENDED_CODES.has(code)

export const isLayoutSensitiveCode = (code: string): boolean => LAYOUT_SENSITIVE_CODES.has(code)

export const isHookableVk = (vk: unknown): vk is number =>
  typeof vk === 'number' && Number.isInteger(vk) && vk >= 1 && vk <= 254 && !PLACELESS_VKS.includes(vk)

/**
 * Where a US layout has the key that the person's own layout puts here: a French keyboard has Z at the place of W. Undefined
 * for a key that a US layout lacks.
 */
export const layoutCode = ({ code, keyCode }: { code: string; keyCode: number }): string | undefined =>
  isLayoutSensitiveCode(code) && isHookableVk(keyCode) ? VK_TO_CODE.get(keyCode) : code
