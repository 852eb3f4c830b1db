import { fireEvent, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { BACK_INPUT_ATTR, backState, goBack, Menu, MenuItem, Modal, usePopover } from './index.ts'
import {
  DialogButton,
  drawPage,
  expectOpen,
  focusAfter,
  focusedName,
  PopoverButton,
  press,
  SHIFT_TAB,
} from './test-page.tsx'

const backdrop = () => screen.getByRole('dialog').parentElement ?? document.body
const CORNER = { x: 5, y: 5 }

test('with two dialogs, Tab stays in the top one, Escape closes one, and the focus goes back step by step', async () => {
  await drawPage(
    <DialogButton name="Settings">
      <DialogButton name="Question" title="Sure?">
        <button type="button" disabled>
          Disabled
        </button>
        <input aria-label="Reason" />
        <input type="radio" name="when" aria-label="Now" defaultChecked />
        <input type="radio" name="when" aria-label="Later" />
        <button type="button" hidden>
          Hidden
        </button>
      </DialogButton>
    </DialogButton>,
  )
  await press('Open Settings')
  await press('Open Question')
  expect(focusedName()).toBe('Question')
  const stops = await focusAfter('{Tab}', '{Tab}', '{Tab}', '{Tab}')
  expect(stops).toEqual(['Close', 'Reason', 'Now', 'Close'])
  expect(await focusAfter(SHIFT_TAB)).toEqual(['Now'])

  expect(await focusAfter('{Escape}')).toEqual(['Open Question'])
  await expectOpen('Settings')
  expect(await focusAfter('{Escape}')).toEqual(['Open Settings'])
  await expectOpen()
})

function AtOnce() {
  const [open, setOpen] = useState(true)
  return open && <Modal ariaLabel="Question" title="Sure?" onClose={() => setOpen(false)} />
}

test('a dialog that opens together with the one around it is on top, for the eye and for Escape', async () => {
  await drawPage(
    <DialogButton name="Settings">
      <AtOnce />
    </DialogButton>,
  )
  await press('Open Settings')
  await expectOpen('Settings', 'Question')
  expect(focusedName()).toBe('Question')
  expect(await focusAfter('{Escape}', '{Escape}')).toEqual(['Settings', 'Open Settings'])
})

test('only a whole click on the backdrop closes', async () => {
  await drawPage(
    <DialogButton name="Note">
      <input aria-label="Text" defaultValue="some words" />
    </DialogButton>,
  )
  await press('Open Note')
  await userEvent.dragAndDrop(screen.getByLabelText('Text'), backdrop(), { targetPosition: CORNER })
  await userEvent.dragAndDrop(backdrop(), screen.getByLabelText('Text'), { sourcePosition: CORNER })
  await expectOpen('Note')
  await userEvent.click(backdrop(), { position: CORNER })
  await expectOpen()
})

test('a dialog that demands an answer ignores the backdrop, Back and an input method, but not Escape', async () => {
  await drawPage(<DialogButton name="Call" title="Ilvo is calling" dismissable={false} blocksBack />)
  await press('Open Call')
  await userEvent.click(backdrop(), { position: CORNER })
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}')
  fireEvent.keyDown(document.body, { key: 'Escape', isComposing: true })
  await expectOpen('Call')
  await userEvent.keyboard('{Escape}')
  await expectOpen()
})

test('Back takes the step that a dialog offers, while Escape closes it', async () => {
  const onBack = vi.fn()
  await drawPage(<DialogButton name="Status" onBack={onBack} backLabel="Back to the form" />)
  await press('Open Status')
  expect(backState().label).toBe('Back to the form')
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}')
  await expectOpen('Status')
  await userEvent.keyboard('{Escape}')
  await expectOpen()
  expect(onBack).toHaveBeenCalledOnce()
})

test.each([
  ['the Back button', () => press('Back')],
  ['Alt+Left', () => userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}')],
  [
    "the mouse's back button",
    () => [fireEvent.mouseDown, fireEvent.mouseUp].map((fire) => fire(document.body, { button: 3 })),
  ],
  ['Escape', () => userEvent.keyboard('{Escape}')],
])('%s undoes one layer at a time', async (_, back) => {
  await drawPage(
    <>
      <button type="button" {...{ [BACK_INPUT_ATTR]: '' }} onClick={() => goBack()}>
        Back
      </button>
      <DialogButton name="Settings" title="Settings">
        <PopoverButton name="Outer" dismiss={{ target: 'window', capture: true }}>
          <PopoverButton name="Inner" dismiss={{ target: 'window' }}>
            Words
          </PopoverButton>
        </PopoverButton>
      </DialogButton>
    </>,
  )
  const layers = ['Settings', 'Outer', 'Inner']
  for (const name of layers) await press(`Open ${name}`)
  await expectOpen(...layers)
  while (layers.pop()) {
    await back()
    await expectOpen(...layers)
  }
})

function Account({ keepOpen }: { keepOpen: boolean }) {
  const menu = usePopover('menu')
  const [asking, setAsking] = useState(false)
  return (
    <>
      <button type="button" {...menu.trigger}>
        Account
      </button>
      <Menu {...menu.popover} aria-label="Menu">
        <MenuItem keepOpen={keepOpen} onSelect={() => setAsking(true)}>
          Sign out
        </MenuItem>
      </Menu>
      {asking && <Modal ariaLabel="Question" onClose={() => setAsking(false)} />}
    </>
  )
}

test.each([true, false])(
  'a dialog opened from a menu returns to the menu’s button (keepOpen: %s)',
  async (keepOpen) => {
    await drawPage(<Account keepOpen={keepOpen} />)
    await press('Account')
    await press('Sign out')
    await expectOpen('Question')
    expect([focusedName(), ...(await focusAfter('{Escape}'))]).toEqual(['Question', 'Account'])
  },
)

test('a dialog ends the full screen of a video, which would hide it', async () => {
  const clip = document.createElement('video')
  document.body.append(clip)
  onTestFinished(() => clip.remove())
  await drawPage(
    <>
      <button type="button" onClick={() => clip.requestFullscreen()}>
        Enlarge
      </button>
      <DialogButton name="Incoming call" />
    </>,
  )
  await press('Enlarge')
  await expect.poll(() => document.fullscreenElement).toBe(clip)
  fireEvent.click(screen.getByRole('button', { name: 'Open Incoming call' }))
  await expectOpen('Incoming call')
  await expect.poll(() => document.fullscreenElement).toBeNull()
  expect(focusedName()).toBe('Incoming call')
})

test('a dialog that opens while another demands an answer waits beneath it, without the focus or the keys', async () => {
  await drawPage(
    <>
      <DialogButton name="Search">
        {/* biome-ignore lint/a11y/noAutofocus: as in the real dialog */}
        <input aria-label="Words" autoFocus />
      </DialogButton>
      <DialogButton name="Incoming call" blocksBack />
    </>,
  )
  await press('Open Incoming call')
  fireEvent.click(screen.getByText('Open Search'))
  await expectOpen('Incoming call', 'Search')
  expect(focusedName()).toBe('Incoming call')
  const field = screen.getByLabelText('Words')
  const { x, y } = field.getBoundingClientRect()
  expect(document.elementFromPoint(x + 5, y + 5)).not.toBe(field)
  expect(await focusAfter('{Escape}', '{Escape}')).toEqual(['Search', 'Open Incoming call'])
})

test('dialogs show inside the element in full screen, and keep what was typed when it ends', async () => {
  await drawPage(
    <section aria-label="Call">
      <button type="button" onClick={(event) => event.currentTarget.parentElement?.requestFullscreen()}>
        Enlarge
      </button>
      <PopoverButton name="Volume">Loud</PopoverButton>
      <DialogButton name="Devices">
        <input aria-label="Name" />
      </DialogButton>
    </section>,
  )
  const call = screen.getByLabelText('Call')
  await press('Enlarge')
  await expect.poll(() => document.fullscreenElement).toBe(call)
  await press('Open Volume')
  expect(call).toContainElement(screen.getByLabelText('Volume'))
  await press('Open Devices')
  expect(call).toContainElement(screen.getByLabelText('Devices'))
  await userEvent.type(screen.getByLabelText('Name'), 'Desk')

  await document.exitFullscreen()
  await expect.poll(() => call.contains(screen.getByLabelText('Devices'))).toBe(false)
  expect(document.activeElement).toHaveValue('Desk')
})
