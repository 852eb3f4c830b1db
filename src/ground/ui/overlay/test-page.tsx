import '../../design/index.css'
import { render, screen } from '@testing-library/react'
import { type ReactNode, StrictMode, useState } from 'react'
import { expect, onTestFinished } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installBackInputs, Modal, type ModalProps, Popover, type PopoverProps, usePopover } from './index.ts'

/** Draws into the smallest window the client allows, with the real styles and the Back inputs. */
export async function drawPage(content: ReactNode) {
  await page.viewport(820, 540)
  onTestFinished(installBackInputs(window))
  const drawn = render(<StrictMode>{content}</StrictMode>)
  // Real input arrives outside `act`.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false })
  return drawn
}

export const press = (name: string) => userEvent.click(screen.getByText(name))

export const focusedName = () =>
  document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent

/** Presses the keys one by one, and returns where the focus was after each. */
export async function focusAfter(...keys: string[]) {
  const names = []
  for (const key of keys) {
    await userEvent.keyboard(key)
    names.push(focusedName())
  }
  return names
}

export const SHIFT_TAB = '{Shift>}{Tab}{/Shift}'

export const expectOpen = (...names: string[]) =>
  expect.poll(() => [...document.querySelectorAll('.modal, .popover')].map((layer) => layer.ariaLabel)).toEqual(names)

export function DialogButton({ name, ...modal }: { name: string } & Partial<ModalProps>) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open {name}
      </button>
      {open && <Modal ariaLabel={name} onClose={() => setOpen(false)} {...modal} />}
    </>
  )
}

export function PopoverButton({ name, ...props }: { name: string } & Partial<PopoverProps>) {
  const { trigger, popover } = usePopover()
  return (
    <>
      <button type="button" {...trigger}>
        Open {name}
      </button>
      <Popover {...popover} aria-label={name} {...props} />
    </>
  )
}
