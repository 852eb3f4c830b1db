import { fireEvent, render, screen } from '@testing-library/react'
import { type ReactNode, useRef } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Modal, setReservedKeybindVks, useTypeToFocus, Viewer } from './index.ts'

function Thread({ hidden, children }: { hidden?: boolean; children?: ReactNode }) {
  const rootRef = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  useTypeToFocus({ rootRef, focusComposer: () => field.current?.focus() })
  return (
    <>
      <div ref={rootRef} hidden={hidden} />
      <textarea ref={field} aria-label="Message" />
      {children}
    </>
  )
}

const composer = () => screen.getByLabelText<HTMLTextAreaElement>('Message')
const composerHasFocus = () => document.activeElement === composer()

test('a letter typed outside any field lands in the composer; one typed in a field stays there', async () => {
  render(
    <Thread>
      <input aria-label="Search" />
    </Thread>,
  )
  await userEvent.keyboard('a')
  await userEvent.type(screen.getByLabelText('Search'), 'b')
  expect(composer().value).toBe('a')
})

test.each([
  ['Ctrl+V', true, { key: 'v', ctrlKey: true }],
  ['Ctrl+V on a Cyrillic layout', true, { key: 'м', code: 'KeyV', ctrlKey: true }],
  ['AltGr with a letter', true, { key: '@', ctrlKey: true, altKey: true }],
  ['Ctrl+K in the place of V', false, { key: 'k', code: 'KeyV', ctrlKey: true }],
  ['Alt+F', false, { key: 'f', altKey: true }],
  ['Space', false, { key: ' ' }],
  ['Enter', false, { key: 'Enter' }],
  ['a key of an input method', false, { key: 'a', isComposing: true }],
  ['the push-to-talk key', false, { key: 't', code: 'KeyT' }],
])('%s focuses the composer: %s', (_, focuses, key) => {
  setReservedKeybindVks(['T'.charCodeAt(0)])
  onTestFinished(() => setReservedKeybindVks([]))
  render(<Thread />)
  fireEvent.keyDown(document.body, key)
  expect(composerHasFocus()).toBe(focuses)
})

function Picture() {
  const box = useRef<HTMLDivElement>(null)
  return (
    <Viewer box={box} ariaLabel="Picture" onClose={() => {}} onKey={() => {}}>
      {null}
    </Viewer>
  )
}

test('typing leaves a hidden thread, and one behind a dialog or a picture, alone', async () => {
  const { rerender } = render(<Thread hidden />)
  await userEvent.keyboard('a')
  for (const overlay of [<Modal key="dialog" ariaLabel="Profile" onClose={() => {}} />, <Picture key="picture" />]) {
    rerender(<Thread>{overlay}</Thread>)
    screen.getByRole('dialog').blur()
    await userEvent.keyboard('a')
  }
  expect(composerHasFocus()).toBe(false)
})
