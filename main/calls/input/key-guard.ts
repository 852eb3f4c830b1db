// A keystroke has no point: the system hands it to the window in front. These rules bound what it can reach.
import { INJECTABLE_VKS } from '../../../shared/key-codes.ts'

export const VK_TAB = 9
export const VK_ESCAPE = 27
const VK_SNAPSHOT = 44
const VK_LWIN = 91
const VK_RWIN = 92
const VK_F4 = 115

const FOREGROUND_SETTLE_MS = 150

const MODIFIERS = { ctrl: [17, 162, 163], shift: [16, 160, 161], alt: [18, 164, 165], win: [VK_LWIN, VK_RWIN] }

type Modifier = keyof typeof MODIFIERS
type Keys = ReadonlySet<number>

const ACCELERATOR_MODIFIERS = new Map<string, Modifier>([
  ...['control', 'ctrl', 'commandorcontrol', 'cmdorctrl'].map((token) => [token, 'ctrl'] as const),
  ...['command', 'cmd', 'super', 'meta'].map((token) => [token, 'win'] as const),
  ...['alt', 'option', 'altgr'].map((token) => [token, 'alt'] as const),
  ['shift', 'shift'],
])

/** Without modifiers, the key is the person's whatever else is held. */
export interface OwnKeybind {
  vk: number
  mods: readonly Modifier[]
}

export interface FocusFacts {
  share: 'window' | 'display'
  sharedHwnd: number | null
  foreground: 'unknown' | 'none' | { hwnd: number; pid: number }
  ownWindowFocused: boolean
  ownHwnds: readonly number[]
  ownPid: number
}

interface KeyPress {
  vk: number
  focus: FocusFacts
  ownKeybinds: readonly OwnKeybind[]
  /** With the modifiers that were tapped just before. */
  held: Keys
  pressed: Keys
  settling: boolean
}

export const isModifierVk = (vk: number): boolean => Object.values(MODIFIERS).some((codes) => codes.includes(vk))

export const holds = (keys: Keys, modifier: Modifier): boolean => MODIFIERS[modifier].some((vk) => keys.has(vk))

/** Empty when a token is unknown, so that the key is then always refused. */
export function acceleratorModifiers(accelerator: string): Modifier[] {
  const tokens = accelerator.split('+').slice(0, -1)
  const modifiers = tokens.flatMap((token) => ACCELERATOR_MODIFIERS.get(token.trim().toLowerCase()) ?? [])
  return modifiers.length === tokens.length ? [...new Set(modifiers)] : []
}

/** While the foreground is moving, what the system says about it is stale. */
export const foregroundSettling = (now: number, movedAt: number | null): boolean =>
  movedAt !== null && now >= movedAt && now - movedAt < FOREGROUND_SETTLE_MS

function foregroundIsOurs({ foreground, ownWindowFocused, ownHwnds, ownPid }: FocusFacts): boolean {
  if (ownWindowFocused) return true
  if (typeof foreground === 'string') return false
  return (foreground.pid > 0 && foreground.pid === ownPid) || ownHwnds.includes(foreground.hwnd)
}

export function keyFocusAllowed(focus: FocusFacts): boolean {
  if (foregroundIsOurs(focus) || focus.foreground === 'none') return false
  return focus.foreground === 'unknown' || focus.share === 'display' || focus.foreground.hwnd === focus.sharedHwnd
}

function reachesShell({ vk, held, pressed }: KeyPress): boolean {
  if (vk === VK_TAB) return holds(held, 'alt')
  if (vk === VK_ESCAPE) return holds(held, 'alt') || holds(held, 'ctrl')
  // Without Alt, Print Screen copies the whole desktop.
  if (vk === VK_SNAPSHOT) return !holds(pressed, 'alt')
  return MODIFIERS.win.includes(vk)
}

export function keyDownVerdict(press: KeyPress) {
  const { vk, focus, ownKeybinds, held, settling } = press
  const fires = (bind: OwnKeybind) => bind.mods.length === 0 || bind.mods.some((modifier) => holds(held, modifier))
  if (!INJECTABLE_VKS.has(vk)) return 'not-a-key'
  if (ownKeybinds.some((bind) => bind.vk === vk && fires(bind))) return 'own-keybind'
  if (focus.share === 'window' && reachesShell(press)) return 'shell-key'
  if (settling && !isModifierVk(vk)) return 'settling'
  return keyFocusAllowed(focus) ? 'ok' : 'focus'
}

/** `altSwitched`: Alt+Tab or Alt+Esc was pressed during this hold of Alt, whose release completes the switch. */
export function movesForeground(vk: number, down: boolean, held: Keys, altSwitched = false): boolean {
  if (!down) return MODIFIERS.win.includes(vk) || (altSwitched && MODIFIERS.alt.includes(vk))
  return holds(held, 'win') || (holds(held, 'alt') && [VK_TAB, VK_ESCAPE, VK_F4].includes(vk))
}
