/*
 * Checks how key presses become bindings, how stored bindings are read back, and how a new binding
 * displaces an old one. Presses go through `captureKey`, with chords allowed for shortcuts and not
 * for held keys. The loading cases put raw text into local storage and read it with
 * `loadKeybinds`. The last tests chain `withBinding`, which returns a new config each time,
 * starting from the defaults.
 */
import { expect, test } from 'vitest'
import { SK } from '../../ground/prefs/index.ts'
import { captureKey, holdVkOf, type KeyBinding } from './binding.ts'
import { DEFAULT_KEYBINDS, loadKeybinds, withBinding } from './config.ts'

/**
 * With `keyCode` 0 the binding comes from the physical `code`: `KeyM` alone still gives 77.
 */
const NO_MODIFIERS = { keyCode: 0, ctrlKey: false, altKey: false, shiftKey: false, metaKey: false }
const capture = (code: string, allowChords: boolean, press: Partial<typeof NO_MODIFIERS> = {}) =>
  captureKey({ code, ...NO_MODIFIERS, ...press }, allowChords)

const T: KeyBinding = { accelerator: 'T', vk: 84, label: 'T' }

test.each([
  ['KeyM', { metaKey: true, shiftKey: true }, 'Shift+Super+M', 'Shift + Win + M', 77],
  ['ArrowLeft', { ctrlKey: true, altKey: true }, 'CommandOrControl+Alt+Left', 'Ctrl + Alt + Left Arrow', 37],
  ['Numpad7', {}, 'num7', 'num7', 103],
  ['F12', {}, 'F12', 'F12', 123],
  ['Digit9', { keyCode: 57 }, '9', '9', 57],
  ['KeyW', { keyCode: 90, ctrlKey: true }, 'CommandOrControl+Z', 'Ctrl + Z', 87],
])('%s with %o is the shortcut %s', (code, press, accelerator, label, vk) => {
  // In the last row the accelerator follows `keyCode` 90 (Z), while `vk` stays 87, the place of W
  // on a US keyboard.
  expect(capture(code, true, press)).toEqual({ accelerator, label, vk })
})

test('modifiers alone, keys without a name and the Back chord bind nothing', () => {
  // `constructor` is a name that plain objects inherit, so a careless table lookup would find it.
  for (const code of ['ShiftLeft', 'CapsLock', 'F13', 'constructor']) expect(capture(code, true)).toBeNull()
  expect(capture('ArrowLeft', true, { altKey: true })).toBeNull()
  const frenchExclamationMark = { keyCode: 223 }
  expect(capture('Slash', true, frenchExclamationMark)).toBeNull()
  expect(capture('Slash', false, frenchExclamationMark)?.hookVk).toBe(223)
})

test.each([
  ['ignores modifiers', 'ArrowLeft', { altKey: true }, 'Left', 37],
  ['follows the layout', 'KeyQ', { keyCode: 65 }, 'A', 65],
  ['keeps its place under an input method', 'KeyQ', { keyCode: 229 }, 'Q', 81],
  ['keeps its place where the layout has no say', 'Numpad0', { keyCode: 45 }, 'num0', 96],
])('a held key %s', (_, code, press, accelerator, watched) => {
  const binding = capture(code, false, press)
  // A null binding gives `[undefined, null]`, so a failed capture shows as a mismatch and doesn't
  // throw.
  expect([binding?.accelerator, binding && holdVkOf(binding)]).toEqual([accelerator, watched])
})

test.each([
  ['not JSON', DEFAULT_KEYBINDS],
  ['null', DEFAULT_KEYBINDS],
  ['{"bindings":[],"inputMode":"loud"}', DEFAULT_KEYBINDS],
  ['{"inputMode":"ptt"}', { ...DEFAULT_KEYBINDS, inputMode: 'ptt' }],
  ['{"bindings":{}}', { bindings: {}, inputMode: 'voice' }],
  [
    JSON.stringify({
      bindings: { pushToTalk: { ...T, hookVk: 'T' }, leaveCall: null, toggleMute: { vk: 119 }, fly: T },
    }),
    { bindings: { pushToTalk: T }, inputMode: 'voice' },
  ],
])('of the stored text %s, what is sound is kept', (text, config) => {
  // In the last case `pushToTalk` loses only its malformed `hookVk`, while `toggleMute` goes
  // altogether, having no accelerator.
  localStorage.setItem(SK.keybinds, text)
  expect(loadKeybinds()).toEqual(config)
})

test.each([
  { accelerator: 'CommandOrControl+T', vk: 84, label: 'Ctrl + T' },
  { accelerator: 'K', vk: 75, label: 'K', hookVk: 84 },
])('binding $label takes the key from the action that had it', (binding) => {
  const before = withBinding(DEFAULT_KEYBINDS, 'leaveCall', T)
  // The first binding clashes through `vk` 84 despite its modifier, the second through `hookVk` 84
  // despite its `vk` of 75.
  expect(withBinding(before, 'pushToMute', binding).bindings).toEqual({
    ...DEFAULT_KEYBINDS.bindings,
    pushToMute: binding,
  })
})

test('on a French keyboard, the keys that type Z and W are two', () => {
  const undo = capture('KeyW', true, { keyCode: 90, ctrlKey: true })
  const talk = capture('KeyZ', false, { keyCode: 87 })
  // Comparing the `vk` of `undo` (87) with the watched code of `talk` (also 87) would wrongly
  // unbind `leaveCall`.
  const both = withBinding(withBinding(DEFAULT_KEYBINDS, 'leaveCall', undo), 'pushToTalk', talk)
  expect(both.bindings).toMatchObject({ leaveCall: undo, pushToTalk: talk })
})
