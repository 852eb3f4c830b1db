/*
 * Turns a partner's moves, clicks, wheel turns, keys and text into calls of the native module.
 * Each event first asks `admit` for a pass, then checks its own target: a point for the mouse, the
 * window in front for keys and text. Pressed buttons and keys are remembered, so that they can be
 * let go even when no pass is given. The times of clicks and of switches by keyboard are shared by
 * the handlers, and hold up input whose target may still be changing.
 */
import type { InputCap } from '../../../native/contract.ts'
import type { Clock } from '../../../shared/clock.ts'
import { type Desktop, focusFacts, type Point } from './desktop.ts'
import { foregroundSettling, keyDownVerdict, keyFocusAllowed, type OwnKeybind } from './key-guard.ts'
import { createKeyboard } from './keyboard.ts'
import { cursorOnSurface, mapToAbs, type Surface, toAbs } from './surface.ts'

const BUTTONS = [0, 1, 2]
const MAX_WHEEL_DELTA = 1200
const MAX_TEXT_CHARS = 2

/** Leave for one event. */
export interface Pass {
  cap: InputCap
  surface: Surface
  /**
   * Told each point just before the event is injected, so the takeover watch can tell the gate's
   * own moves from the person's.
   */
  injectedAt(dip: Point): void
}

export interface InjectorDependencies extends Desktop {
  ownKeybinds(): readonly OwnKeybind[]
  clock: Clock
}

/**
 * Strings and NaN count as 0 and aren't converted. Fractions are rounded, so 0.2 turns nothing.
 */
const clampWheel = (delta: unknown) =>
  Number.isFinite(delta) ? Math.max(-MAX_WHEEL_DELTA, Math.min(MAX_WHEEL_DELTA, Math.round(Number(delta)))) : 0

/** Every event needs a pass from `admit`, except the one release of a key or button that was pressed here. */
export function createInjector(desktop: InjectorDependencies, admit: () => Pass | null) {
  const { clock, loadInputCap } = desktop
  const heldButtons = new Set<number>()
  // Two times: a click must not hold up the second half of a double click, but a switch by keyboard holds up both.
  const foregroundMovedAt: Record<'key' | 'click', number | null> = { key: null, click: null }
  const noteMove = (by: 'key' | 'click') => {
    foregroundMovedAt[by] = clock.monotonic()
  }
  const settling = (by: 'key' | 'click') => foregroundSettling(clock.monotonic(), foregroundMovedAt[by])
  const textSettling = () => settling('key') || settling('click')
  const focusFor = ({ cap, surface }: Pass) => focusFacts(desktop, cap, surface.hwnd)
  const keyboard = createKeyboard(() => noteMove('key'))

  function aim(pass: Pass, x: unknown, y: unknown): Point | undefined {
    const point = mapToAbs(desktop, pass.cap, pass.surface, x, y)
    if (point) pass.injectedAt(point.dip)
    return point?.abs
  }

  /** Where the cursor is, whatever the gate says. */
  function releaseButton(b: number) {
    // `delete` is true only for a button still held, which makes a second release do nothing.
    const cap = heldButtons.delete(b) && loadInputCap()
    if (!cap) return
    noteMove('click')
    if (cap.mouseButtonUp) return cap.mouseButtonUp(b)
    const screen = desktop.screen()
    const { x, y } = toAbs(cap, screen.dipToScreenPoint(screen.getCursorScreenPoint()))
    cap.mouseButton(b, false, x, y)
  }

  function releaseKey(vk: number, ext: boolean) {
    const cap = keyboard.keys().pressed.has(vk) && loadInputCap()
    if (cap) keyboard.release(cap, vk, ext)
  }

  const input = {
    move(x: unknown, y: unknown) {
      const pass = admit()
      const abs = pass && aim(pass, x, y)
      if (abs) pass.cap.moveMouse(abs.x, abs.y)
    },

    button(b: unknown, down: boolean, x: unknown, y: unknown) {
      // A release passes only for a button pressed here; otherwise the partner could let go of one
      // that the person holds.
      if (typeof b !== 'number' || !BUTTONS.includes(b) || !(down || heldButtons.has(b))) return
      const pass = admit()
      const abs = pass && !(down && settling('key')) && aim(pass, x, y)
      // A refused release is still carried out, at the cursor instead of the given point.
      // Otherwise the button would stay down.
      if (!abs) return down ? undefined : releaseButton(b)
      const injected = pass.cap.mouseButton(b, down, abs.x, abs.y)
      noteMove('click')
      if (!down) heldButtons.delete(b)
      else if (injected > 0) heldButtons.add(b)
    },

    /** A wheel turn has no point, and goes to the window under the cursor. */
    wheel(dy: unknown, dx: unknown) {
      const pass = admit()
      // The pass is already spent here, so refused turns count against the event budget too.
      if (!pass || settling('key') || !cursorOnSurface(desktop, pass.cap, pass.surface)) return
      const [up, right] = [clampWheel(dy), clampWheel(dx)]
      if (up !== 0 || right !== 0) pass.cap.mouseWheel(up, right)
    },

    key(vk: unknown, down: boolean, ext: boolean) {
      if (typeof vk !== 'number') return
      // Comes before `admit`, so a key can be let go while paused, held up or over budget.
      if (!down) return releaseKey(vk, ext)
      const pass = admit()
      if (!pass) return
      // Read anew for each press, because the window in front may have changed since the last one.
      const situation = { focus: focusFor(pass), ownKeybinds: desktop.ownKeybinds(), settling: textSettling() }
      if (keyDownVerdict({ vk, ...keyboard.keys(), ...situation }) === 'ok') keyboard.press(pass.cap, vk, ext)
    },

    text(text: unknown) {
      if (typeof text !== 'string') return
      // Cut twice: first to 4 code units, so a long string is never spread whole, then to 2
      // characters, as an emoji may take two units.
      for (const character of [...text.slice(0, 2 * MAX_TEXT_CHARS)].slice(0, MAX_TEXT_CHARS)) {
        // Each character needs its own pass and focus check, as the foreground can change between
        // two of them.
        const pass = admit()
        if (!pass || textSettling() || !keyFocusAllowed(focusFor(pass))) return
        keyboard.type(pass.cap, character.codePointAt(0) ?? 0)
      }
    },
  }

  function releaseHeldInput() {
    // Asks for no pass, since the gate calls this after the grant has ended or paused.
    const cap = loadInputCap()
    if (cap) keyboard.releaseAll(cap)
    for (const b of [...heldButtons]) releaseButton(b)
  }

  return { input, releaseHeldInput }
}
