/*
 * Runs `useKeybinds` against a played main process and checks both directions: what is stored and
 * sent when bindings change, and what the hook reports when key edges, locks and answers come in.
 * `start` saves a config, sets the answer to registrations, renders the hook and waits for the
 * first answer. Tests then change bindings through `result.current` or push events through `main`.
 * `settle` is needed wherever an answer must arrive before the next check.
 */
import { act, fireEvent, renderHook, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import type { KeybindAnswer } from '../../../bridge/records.ts'
import { ToastProvider, useDismissAccountToasts } from '../../ground/ui/feedback/index.ts'
import { isReservedKeybindCode } from '../../ground/ui/overlay/index.ts'
import { playMain } from '../../test-bridge.ts'
import type { KeyBinding } from './binding.ts'
import { DEFAULT_KEYBINDS, type KeybindConfig, loadKeybinds, saveKeybinds } from './config.ts'
import { useKeybinds } from './use-keybinds.ts'

/**
 * Needs a capital letter, whose character code equals its virtual key code: `T` gives 84, but `t`
 * would give 116.
 */
const key = (letter: string): KeyBinding => ({ accelerator: letter, vk: letter.charCodeAt(0), label: letter })
const TALK = key('T')
const MUTE = key('M')
const BOTH: KeybindConfig = { inputMode: 'ptt', bindings: { pushToTalk: TALK, pushToMute: MUTE } }

/** Also lets the main process answer. */
const settle = (step: () => void = () => {}) => act(async () => step())
/**
 * Finds the toast by its button, and gives null when there is none, so tests can also check its
 * absence.
 */
const warning = () => screen.queryByRole('button', { name: 'Use voice activity' })

async function start(config: KeybindConfig, answer: KeybindAnswer = { holdHook: 'live' }) {
  // The hook reads storage once, when it mounts, so the config must be saved before rendering.
  saveKeybinds(config)
  const main = playMain()
  // The first registration goes out in an effect on mount, so the answer must be in place by then.
  main.serve(CH.keybinds.setConfig, () => answer)
  // `openSettings` has no handler here, which lets a test press a shortcut that nobody handles.
  const handlers = { toggleMute: vi.fn(), leaveCall: vi.fn() }
  const { result, rerender } = renderHook(
    (inCall: boolean) => ({ ...useKeybinds({ ...handlers, inCall }), signOut: useDismissAccountToasts() }),
    { initialProps: false, wrapper: ToastProvider },
  )
  await settle()
  const edge = ({ vk }: KeyBinding, down: boolean, synthetic = false) =>
    act(() => main.push(CH.keybinds.hold, { vk, down, synthetic }))
  const held = () => ({ talk: result.current.pttHeld, mute: result.current.pushToMuteHeld })
  return { main, handlers, result, setInCall: rerender, edge, held }
}

test('every change is stored and sent, and the key to talk only counts in its mode', async () => {
  const { main, result, edge, held } = await start(DEFAULT_KEYBINDS)
  const sent = () => main.calls(CH.keybinds.setConfig).at(-1)?.[0]
  const press = [{ accelerator: 'F8', action: 'toggleMute', vk: 119 }]
  // Both changes run before a new render. The second must build on the store and not on the
  // rendered `prefs`, or the first would be lost.
  await settle(() => {
    result.current.setBinding('pushToTalk', TALK)
    result.current.setBinding('pushToMute', { ...key('Q'), hookVk: 65 })
  })
  // Q is watched by its `hookVk` 65, not by its `vk` 81. T is missing, since voice mode doesn't
  // use the key to talk.
  expect(sent()).toEqual({ press, holdVks: [65] })
  edge(TALK, true)
  edge(key('A'), true)
  expect(held()).toEqual({ talk: false, mute: true })

  await settle(() => result.current.setInputMode('ptt'))
  // The order is that of the bindings, and `pushToTalk` was bound first.
  expect(sent()).toEqual({ press, holdVks: [84, 65] })
  expect(loadKeybinds()).toEqual(result.current.prefs)

  await settle(result.current.resetDefaults)
  expect(sent()).toEqual({ press, holdVks: [] })
  expect(loadKeybinds()).toEqual(DEFAULT_KEYBINDS)
})

test('the main process learns which key sets off a shortcut, and not its place on a US keyboard', async () => {
  const onFrenchKeyboard = { accelerator: 'CommandOrControl+Z', vk: 87, label: 'Ctrl + Z' }
  const { main } = await start({ inputMode: 'voice', bindings: { leaveCall: onFrenchKeyboard } })
  // Compares the whole list of calls, so a second registration on mount would fail too. The stored
  // `vk` 87 is the key's US place, and 90 is the Z that it types.
  expect(main.calls(CH.keybinds.setConfig)).toEqual([
    [{ press: [{ accelerator: 'CommandOrControl+Z', action: 'leaveCall', vk: 90 }], holdVks: [] }],
  ])
})

test('only keys that act alone are kept from starting a message', async () => {
  const chord = { ...key('L'), accelerator: 'CommandOrControl+L' }
  const { result } = await start({
    inputMode: 'voice',
    bindings: { pushToTalk: TALK, toggleMute: MUTE, leaveCall: chord },
  })
  const reserved = () => ['KeyT', 'KeyM', 'KeyL', 'F13'].filter(isReservedKeybindCode)
  // T has no effect in voice mode, and L acts only with Ctrl, so typing either may start a
  // message.
  expect(reserved()).toEqual(['KeyM'])
  await settle(() => result.current.setInputMode('ptt'))
  expect(reserved()).toEqual(['KeyT', 'KeyM'])
})

test('the shortcuts of a call work only in one', async () => {
  const { main, handlers, setInCall } = await start(DEFAULT_KEYBINDS)
  const pressAll = () => {
    // The main process handles `showWindow` itself, so the page must ignore it without an error.
    for (const name of ['toggleMute', 'leaveCall', 'openSettings', 'showWindow']) main.push(CH.keybinds.action, name)
  }
  pressAll()
  setInCall(true)
  pressAll()
  // Muting works both outside and inside the call, which makes two; leaving only counts the press
  // inside it.
  expect(handlers.toggleMute).toHaveBeenCalledTimes(2)
  expect(handlers.leaveCall).toHaveBeenCalledTimes(1)
})

test('a lock or a synthetic release ends talking, but only a real release ends muting', async () => {
  const { main, edge, held } = await start(BOTH)
  edge(TALK, true)
  edge(MUTE, true)
  expect(held()).toEqual({ talk: true, mute: true })
  act(() => main.push(CH.system.screenLocked, true))
  expect(held()).toEqual({ talk: false, mute: true })

  // The lock has let go of the key, so it must be pressed again before the synthetic release can
  // be tested.
  edge(TALK, true)
  edge(TALK, false, true)
  edge(MUTE, false, true)
  expect(held()).toEqual({ talk: false, mute: true })
  edge(MUTE, false)
  expect(held().mute).toBe(false)
})

// The last value tells whether the key to mute is still held afterwards. Changes to the talk key
// leave it alone, but losing the hook releases both, since neither is watched any more.
test.each<[string, (world: Awaited<ReturnType<typeof start>>) => void, boolean]>([
  ['it is unbound', ({ result }) => result.current.setBinding('pushToTalk', null), true],
  ['another key is bound', ({ result }) => result.current.setBinding('pushToTalk', key('V')), true],
  ['the mode changes', ({ result }) => result.current.setInputMode('voice'), true],
  ['the key hook is lost', ({ main }) => main.push(CH.keybinds.hookLost), false],
  [
    'the key hook stops',
    ({ main, result }) => {
      // Binding `leaveCall` alters the request and so causes a new registration, whose answer then
      // reports the hook as stopped.
      main.serve(CH.keybinds.setConfig, (): KeybindAnswer => ({ holdHook: 'unavailable' }))
      result.current.setBinding('leaveCall', key('L'))
    },
    false,
  ],
])('the key to talk is let go of when %s', async (_, change, stillMuted) => {
  const world = await start(BOTH)
  world.edge(TALK, true)
  world.edge(MUTE, true)
  await settle(() => change(world))
  expect(world.held()).toEqual({ talk: false, mute: stillMuted })
})

test('an answer counts only for the keys it was given for', async () => {
  const { main, result } = await start(BOTH, { holdHook: 'unavailable' })
  expect(result.current).toMatchObject({ pttUnavailable: true, pushToMuteUnavailable: true })

  // Keeps the next registration unanswered until `answerOlder` is called.
  const answerOlder = main.hold(CH.keybinds.setConfig)
  await settle(() => result.current.setBinding('pushToTalk', key('V')))
  // The refusal was for keys 77 and 84. With V the held keys are 77 and 86, so it no longer
  // applies, even before a new answer comes.
  expect(result.current).toMatchObject({ pttUnavailable: false, pushToMuteUnavailable: false })

  main.serve(CH.keybinds.setConfig, (): KeybindAnswer => ({ holdHook: 'live' }))
  await settle(() => result.current.setBinding('leaveCall', key('L')))
  // Both requests hold the same keys, 77 and 86, so comparing keys can't reject this late answer.
  // It is dropped because a newer request has replaced its own.
  await settle(() => answerOlder({ holdHook: 'unavailable' }))
  expect(result.current.pttUnavailable).toBe(false)
})

test('refused shortcuts are marked, all of them when the request fails, and nobody is nagged', async () => {
  const { main, result, setInCall } = await start(DEFAULT_KEYBINDS, { holdHook: 'unavailable', refused: ['L'] })
  setInCall(true)
  await settle(() => result.current.setBinding('leaveCall', key('L')))
  // The hook is unavailable here as well, but in voice mode no talk key is in use, so nothing is
  // reported for it.
  expect(result.current).toMatchObject({ refusedActions: ['leaveCall'], pttUnavailable: false })

  main.serve(CH.keybinds.setConfig, () => Promise.reject(new Error('gone')))
  await settle(() => result.current.setBinding('leaveCall', key('K')))
  // A failed request counts as refusing every accelerator in it, here F8 and K, in the order of
  // the bindings.
  expect(result.current.refusedActions).toEqual(['toggleMute', 'leaveCall'])
  expect(warning()).toBeNull()
})

test('in a call, someone whom nobody can hear is told why, and offered voice activity', async () => {
  const { result, setInCall } = await start({ inputMode: 'ptt', bindings: {} }, { holdHook: 'unavailable' })
  const toast = () => warning()?.closest('.toast')?.textContent
  expect(warning()).toBeNull()
  setInCall(true)
  // The missing key is reported before the missing hook, although both apply.
  expect(toast()).toContain('has no key set')
  await settle(() => result.current.setBinding('pushToTalk', TALK))
  // Signing out clears the toasts of the account, but this one belongs to the call and must stay.
  await settle(result.current.signOut)
  expect(toast()).toContain('isn’t available on this PC')
  setInCall(false)
  expect(warning()).toBeNull()

  setInCall(true)
  await settle(() => fireEvent.click(screen.getByRole('button', { name: 'Use voice activity' })))
  // The button changes the stored mode as well, so the choice outlasts this page.
  expect(loadKeybinds().inputMode).toBe('voice')
  expect(warning()).toBeNull()
})
