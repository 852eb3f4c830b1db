import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import type { ShareSettings } from '../../../domains/calls/index.ts'
import { ScreenPicker } from './ScreenPicker.tsx'

const SOURCES = [
  { id: 'screen:0', name: 'Screen 1', thumbnail: '' },
  { id: 'window:7', name: 'Notes', thumbnail: '' },
  { id: 'window:8', name: 'Pictures', thumbnail: '', isSilent: true },
]
const LIVE: ShareSettings = { sourceId: 'window:7', audio: [], maxWidth: 2560, maxHeight: 1440, maxFrameRate: 60 }

afterEach(() => vi.unstubAllGlobals())

function open(initial?: ShareSettings, getScreenSources = async () => SOURCES, soundAvailable = Promise.resolve(true)) {
  const listAudioApps = async () => [{ pid: 9, name: 'player' }]
  vi.stubGlobal('palvorin', { getScreenSources, listAudioApps, audioCaptureAvailable: () => soundAvailable })
  const answers = { onConfirm: vi.fn(), onCancel: vi.fn() }
  render(<ScreenPicker initial={initial} {...answers} />)
  return answers
}

const press = async (name: string | RegExp, role = 'button') => userEvent.click(await screen.findByRole(role, { name }))
const summary = () => document.querySelector('footer [aria-live]')?.textContent

test('a window brings its sound, others can be added, and the summary says what will be shared', async () => {
  const { onConfirm } = open()
  await press('Share')
  expect([summary(), onConfirm.mock.calls]).toEqual(['Pick a screen or window to share.', []])

  await press(/^Windows/, 'tab')
  await press('Notes')
  await press(/^Whole computer/)
  await userEvent.selectOptions(screen.getByRole('combobox'), 'player')
  expect(screen.queryByRole('combobox')).toBeNull()
  expect(summary()).toBe('Share Notes with its sound, all your computer’s sound and player.')
  await press('Share')
  const audio = [
    { kind: 'window', sourceId: 'window:7', name: 'Notes' },
    { kind: 'screen' },
    { kind: 'app', pid: 9, name: 'player' },
  ]
  expect(onConfirm).toHaveBeenCalledWith('window:7', { audio, maxWidth: 1920, maxHeight: 1080, maxFrameRate: 30 })
})

test('a window without a sound of its own is offered only the others', async () => {
  open()
  await press(/^Windows/, 'tab')
  await press('Pictures')
  expect([summary(), screen.queryByTitle(/This window’s sound/)]).toEqual(['Share Pictures, picture only.', null])
  await press(/^Whole computer/)
  expect(summary()).toBe('Share Pictures with all your computer’s sound.')
})

test('a screen picked before sound is known to work brings it all the same', async () => {
  let learn = (_available: boolean) => {}
  const soundAvailable = new Promise<boolean>((resolve) => {
    learn = resolve
  })
  open(undefined, undefined, soundAvailable)
  await press('Screen 1')
  expect([summary(), screen.queryByText(/^Sound can’t be shared/)]).toEqual(['Share Screen 1, picture only.', null])
  learn(true)
  await waitFor(() => expect(summary()).toBe('Share Screen 1 with its sound.'))
})

test('a live share opens as it is and can be switched; Escape first empties the filter', async () => {
  const { onCancel } = open(LIVE)
  await screen.findByRole('button', { name: 'Quality: Custom · 1440p 60' })
  await userEvent.type(screen.getByRole('textbox'), 'zz{Escape}')
  expect([summary(), onCancel.mock.calls]).toEqual(['Keep sharing Notes, picture only.', []])

  await press(/^Screens/, 'tab')
  await press('Screen 1')
  expect(summary()).toBe('Switch from Notes to Screen 1 with its sound. People see the change at once.')
  await userEvent.keyboard('{Escape}')
  expect(onCancel).toHaveBeenCalledOnce()
})

test('when the sources can’t be listed, the live share can still be updated', async () => {
  const { onConfirm } = open(LIVE, () => Promise.reject(new Error('')))
  expect((await screen.findByRole('alert')).textContent).toBe('Failed to list sources')
  await press(/^Whole computer/)
  expect(summary()).toBe('Keep sharing what you share now with all your computer’s sound.')
  await press('Update')
  expect(onConfirm).toHaveBeenCalledWith(
    'window:7',
    expect.objectContaining({ audio: [{ kind: 'screen' }], maxFrameRate: 60 }),
  )
})
