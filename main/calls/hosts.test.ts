import { expect, test, vi } from 'vitest'
import type { AudioCap, InputCap, KeyListener } from '../../native/contract.ts'
import { createAudioHost } from './audio-host.ts'
import { createKeybindHost } from './keybind-host.ts'

const OWN_PID = 7

/** Windows 1 to 5 belong to these. The program was started from a link in the browser, and both from the shell. */
const PROCESSES = [
  { pid: OWN_PID, parentPid: 41, name: 'Palvorin.exe' },
  { pid: 30, parentPid: 40, name: 'notes.exe' },
  { pid: 8, parentPid: OWN_PID, name: 'Palvorin.exe' },
  { pid: 40, parentPid: 41, name: 'Explorer.EXE' },
  { pid: 41, parentPid: 40, name: 'browser.exe' },
  { pid: 20, parentPid: OWN_PID, name: 'player.exe' },
  { pid: 21, parentPid: 40, name: 'DWM.exe' },
]

const inputCap = () =>
  ({
    available: () => true,
    virtualScreenRect: vi.fn(),
    windowRect: vi.fn(),
    windowPid: (hwnd) => PROCESSES[hwnd - 1]?.pid ?? 0,
    moveMouse: vi.fn(),
    mouseButton: vi.fn(),
    mouseWheel: vi.fn(),
    keyEvent: vi.fn(),
    keyUnicodeChar: vi.fn(),
    startKeyHook: vi.fn(async (_listener: KeyListener, _onLost?: () => void) => true),
    setWatchedKeys: vi.fn(),
    stopKeyHook: vi.fn(),
  }) satisfies InputCap

function audio() {
  let lastHandle = 0
  const cap = {
    available: async () => true,
    listApps: async () => PROCESSES,
    listProcesses: () => PROCESSES,
    start: vi.fn<AudioCap['start']>(async () => ++lastHandle),
    stop: vi.fn(),
    stopAll: vi.fn(),
  }
  const push = vi.fn()
  const host = createAudioHost({
    loadAudioCap: async () => cap,
    loadInputCap: inputCap,
    listSources: async () =>
      ['screen:3:0', ...PROCESSES.map((_, at) => `window:${at + 1}:0`)].map((id) => ({ id, display_id: '' })),
    ownPid: OWN_PID,
    push,
  })
  return { cap, host, push }
}

test.each([
  [{ system: true, pid: 20 }, [OWN_PID, 1]],
  [{ system: false, windowSourceId: 'window:2:0' }, [30, 0]],
  [{ pid: 20 }, [20, 0]],
  [{ windowSourceId: 'window:1:0' }, undefined],
  [{ windowSourceId: 'window:3:0' }, undefined],
  [{ windowSourceId: 'window:4:0' }, undefined],
  [{ windowSourceId: 'window:5:0' }, undefined],
  [{ windowSourceId: 'window:9:0', pid: 20 }, undefined],
  [{ windowSourceId: 'screen:3:0' }, undefined],
  [{ pid: 8 }, undefined],
  [{ pid: 21 }, undefined],
  [{ pid: 40 }, undefined],
  [{ pid: 22 }, undefined],
  [{ system: 'yes' }, undefined],
  [null, undefined],
])('what %j captures', async (wanted, captured) => {
  const { cap, host } = audio()
  expect(await host.start(wanted)).toBe(captured ? 1 : 0)
  expect(cap.start.mock.calls[0]?.slice(0, 2)).toEqual(captured)
})

test('a window whose sound would be refused, such as a folder’s, is known beforehand', async () => {
  const ids = ['screen:3:0', 'window:2:0', 'window:4:0']
  expect(await audio().host.silentWindows(ids)).toEqual(['window:4:0'])
})

test('only programs whose sound can be told apart are offered', async () => {
  expect((await audio().host.listApps()).map(({ name }) => name)).toEqual(['notes.exe', 'player.exe'])
})

test('seventeen starts at once make sixteen captures, and a stop frees a place and ends the blocks', async () => {
  const { cap, host, push } = audio()
  const handles = await Promise.all(Array.from({ length: 17 }, () => host.start({ pid: 20 })))
  expect(handles.filter(Boolean)).toHaveLength(16)
  host.stop(1)
  host.stop(99)
  for (const [, , deliver] of cap.start.mock.calls.slice(0, 2)) deliver(new Float32Array(2), 48_000, 2)
  expect([cap.stop.mock.calls, push.mock.calls.map(([handle]) => handle)]).toEqual([[[1]], [2]])
  expect(await host.start({ system: true })).toBe(17)
  host.stopAll()
  host.stopAll()
  expect(cap.stopAll).toHaveBeenCalledOnce()
})

test('a start that waits while the page dies leaves no capture', async () => {
  const { cap, host } = audio()
  const resolving = host.start({ pid: 20 })
  host.stopAll()
  expect([await resolving, cap.start.mock.calls]).toEqual([0, []])

  cap.start.mockImplementationOnce(async () => {
    host.stopAll()
    return 5
  })
  expect([await host.start({ pid: 20 }), cap.stop.mock.calls]).toEqual([0, [[5]]])
})

function keybinds() {
  const cap = inputCap()
  const registered = new Set<string>()
  const shortcuts = {
    register(accelerator: string) {
      if (accelerator === '???') throw new Error('conversion failure')
      return accelerator !== 'Taken' && Boolean(registered.add(accelerator))
    },
    unregister: vi.fn((accelerator: string) => void registered.delete(accelerator)),
    unregisterAll: () => registered.clear(),
  }
  const onHookLost = vi.fn()
  const host = createKeybindHost({
    shortcuts: () => shortcuts,
    loadInputCap: () => cap,
    onAction() {},
    onHold() {},
    onHookLost,
  })
  return { onHookLost, cap, host, registered, shortcuts }
}

const press = (accelerator: string, vk?: number) => ({ accelerator, action: 'toggleMute', vk })

test('a configuration replaces the last; a refused chord costs only itself, and a malformed one changes nothing', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { host, registered, shortcuts } = keybinds()
  const entries = [press('Taken'), press('???', 256), null, press('', 70), press('Alt+Super+M', 77)]
  expect(await host.setConfig({ press: entries, holdVks: [0, 20, 3.5] })).toEqual({
    holdHook: 'live',
    refused: ['Taken', '???'],
  })
  expect(warn.mock.calls.map(([line]) => line)).toEqual([
    '[keybinds] failed to register Taken (in use?)',
    '[keybinds] invalid accelerator ???:',
  ])
  expect(await host.setConfig({ press: [] })).toEqual({ holdHook: 'none' })
  expect(host.ownKeybinds()).toEqual([
    { vk: 20, mods: [] },
    { vk: 70, mods: [] },
    { vk: 77, mods: ['alt', 'win'] },
  ])

  await host.setConfig({ press: Array.from({ length: 70 }, (_, at) => press(`Key${at}`)), holdVks: [] })
  expect([shortcuts.unregister.mock.calls, registered.size]).toEqual([[['Alt+Super+M']], 64])
  warn.mockRestore()
})

test('one hook serves while there are hold keys, and one that failed is tried again', async () => {
  const { cap, host } = keybinds()
  const hold = async (...holdVks: number[]) => (await host.setConfig({ press: [], holdVks })).holdHook
  cap.startKeyHook.mockResolvedValueOnce(false)
  expect(await hold(20)).toBe('unavailable')
  expect(await Promise.all([hold(20, 162), hold(20)])).toEqual(['live', 'live'])
  expect(cap.startKeyHook).toHaveBeenCalledTimes(2)
  expect(cap.setWatchedKeys).toHaveBeenLastCalledWith([20])
  expect([await hold(), cap.stopKeyHook.mock.calls.length]).toEqual(['none', 1])
})

test('the page hears of a hook that is lost, and the next configuration starts a new one', async () => {
  const { cap, host, onHookLost } = keybinds()
  const hold = async () => (await host.setConfig({ press: [], holdVks: [20] })).holdHook
  const loseFirstHook = () => cap.startKeyHook.mock.calls[0]?.[1]?.()
  await hold()
  loseFirstHook()
  cap.startKeyHook.mockResolvedValueOnce(false)
  expect([await hold(), await hold()]).toEqual(['unavailable', 'live'])
  loseFirstHook()
  expect(onHookLost).toHaveBeenCalledOnce()
})

test('a running hook is installed anew, and the page hears if that fails', async () => {
  const { cap, host, onHookLost } = keybinds()
  await host.renewHook()
  expect(cap.startKeyHook).not.toHaveBeenCalled()

  await host.setConfig({ press: [], holdVks: [20] })
  await host.renewHook()
  expect([cap.startKeyHook.mock.calls.length, onHookLost.mock.calls.length]).toEqual([2, 0])
  cap.startKeyHook.mockResolvedValueOnce(false)
  await host.renewHook()
  expect(onHookLost).toHaveBeenCalledOnce()
})
