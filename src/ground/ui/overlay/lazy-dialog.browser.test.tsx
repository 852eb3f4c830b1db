import { screen } from '@testing-library/react'
import { type ComponentType, useRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Boundary } from '../panes/index.ts'
import { lazyDialog, Modal } from './index.ts'
import { drawPage, expectOpen, focusedName } from './test-page.tsx'

function Search({ onClose }: { onClose(): void }) {
  const field = useRef<HTMLInputElement>(null)
  return (
    <Modal ariaLabel="Search" onClose={onClose} initialFocusRef={field}>
      <input aria-label="Words" ref={field} />
    </Modal>
  )
}

function Page({ Dialog }: { Dialog: ComponentType<{ onClose(): void }> }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <input aria-label="Message" onKeyDown={({ key }) => key === 'F2' && setOpen(true)} />
      <Boundary fallback={() => null}>{isOpen && <Dialog onClose={() => setOpen(false)} />}</Boundary>
    </>
  )
}

const wordsIn = (name: string) => screen.getByLabelText<HTMLInputElement>(name).value

/** Writes a message, asks for the search, and types on before its code has loaded. */
async function searchEarly() {
  const code = Promise.withResolvers<typeof Search>()
  await drawPage(<Page Dialog={lazyDialog(() => code.promise)} />)
  screen.getByLabelText('Message').focus()
  await userEvent.keyboard('Dear {F2}bud')
  return code
}

test('what is typed before a dialog has loaded is for its field', async () => {
  const { resolve } = await searchEarly()
  resolve(Search)
  await expectOpen('Search')
  await userEvent.keyboard('get')
  expect([wordsIn('Words'), wordsIn('Message')]).toEqual(['budget', 'Dear '])
  await userEvent.keyboard('{Escape}')
  expect(focusedName()).toBe('Message')
})

test('if it fails to load, that is nobody’s', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { reject } = await searchEarly()
  reject(new Error('no such file'))
  await expect.poll(focusedName).toBe('Message')
  expect(wordsIn('Message')).toBe('Dear ')
})
