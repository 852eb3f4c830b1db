import { render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { TrayItem } from '../../../domains/media/index.ts'
import { MessageComposer } from '../MessageComposer.tsx'
import type { ComposerAttach, ComposerMedia } from './types.ts'

const item = (name: string, status: TrayItem['status']): TrayItem => ({
  id: name,
  kind: 'file',
  name,
  status,
  previewUrl: '',
})

function open(given: Partial<ComposerMedia> = {}, attach: Partial<ComposerAttach> = {}) {
  const calls = { onChange: vi.fn(), onSubmit: vi.fn(), onFiles: vi.fn(), onRemove: vi.fn() }
  const composer = (changes: Partial<ComposerMedia>) => (
    <MessageComposer
      {...calls}
      value=""
      autoFocus
      attach={{ onFiles: calls.onFiles, ...attach }}
      media={{ pending: [], onRemove: calls.onRemove, sending: false, progress: null, ...given, ...changes }}
    />
  )
  const { rerender } = render(composer({}))
  return { ...calls, field: screen.getByRole('textbox'), change: (changes = {}) => rerender(composer(changes)) }
}

function paste(field: HTMLElement, ...files: File[]) {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'words')
  for (const file of files) clipboardData.items.add(file)
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}

test('a pasted picture is staged without the text beside it; text alone is typed', async () => {
  const { field, onFiles, onChange } = open()
  paste(field, new File(['x'], 'a.png', { type: 'image/png' }), new File(['x'], 'b.txt'))
  paste(field)
  await waitFor(() => expect(onChange).toHaveBeenCalled())
  expect(onChange.mock.calls).toEqual([['words']])
  expect(onFiles.mock.calls).toMatchObject([[[{ name: 'a.png' }]]])
})

test('where nothing can be attached, the button lets the host say why', async () => {
  const { onFiles } = open({}, { refused: true })
  await userEvent.click(screen.getByRole('button', { name: 'Attach a file' }))
  expect(onFiles.mock.calls).toEqual([[[]]])
})

test('a blank text is sent only with a ready attachment; if one isn’t ready yet, the host can say so', async () => {
  const t = open({ pending: [item('b', 'error')] })
  await userEvent.keyboard('{Enter}')
  expect(t.onSubmit).not.toHaveBeenCalled()
  t.change({ pending: [item('a', 'preparing')] })
  expect(screen.getByRole('listitem', { name: 'a — preparing' }).ariaBusy).toBe('true')
  await userEvent.keyboard('{Enter}')
  expect(t.onSubmit.mock.calls.splice(0)).toHaveLength(1)
  t.change({ pending: [item('a', 'ready')] })
  await userEvent.keyboard('{Enter}')
  expect(t.onSubmit).toHaveBeenCalledOnce()
  screen.getByRole('button', { name: 'Remove a' }).focus()
  await userEvent.keyboard('{Enter}')
  expect([t.onRemove.mock.calls, document.activeElement]).toEqual([[['a']], t.field])
})

test('during an upload the next message can be written, but not sent', async () => {
  const t = open({ pending: [item('a', 'ready')], onCancelSend() {} })
  t.change({ sending: true, progress: 0.456 })
  expect(screen.getByRole('progressbar', { name: 'Uploading attachments' }).ariaValueNow).toBe('46')
  await userEvent.keyboard('x{Enter}')
  expect([t.onChange.mock.calls, t.onSubmit.mock.calls]).toEqual([[['x']], []])
  await userEvent.click(screen.getByRole('button', { name: 'Stop uploading' }))
  expect(document.activeElement).toBe(t.field)
})

test('the arrow keys move the retention pick, around the end', async () => {
  const onChange = vi.fn()
  open({
    pending: [item('a', 'ready')],
    retention: { value: 'direct', options: ['30d', '1d', 'direct'], onChange, forcedDirect: false },
  })
  await userEvent.click(screen.getByRole('textbox'))
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{Tab}{/Shift}')
  await userEvent.keyboard('{ArrowRight}')
  expect([onChange.mock.calls, document.activeElement?.textContent]).toEqual([[['30d']], '30 days'])
})
