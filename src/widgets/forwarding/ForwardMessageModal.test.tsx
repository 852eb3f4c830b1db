import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentProps } from 'react'
import { expect, test, vi } from 'vitest'
import { ForwardMessageModal } from './ForwardMessageModal.tsx'
import { attachment, target } from './test-forwards.ts'
import type { ForwardDestination } from './types.ts'

const KIT: ForwardDestination = { ref: 'dm:kit', kind: 'dm', id: 'kit', name: 'kit' }
const GENERAL: ForwardDestination = { ref: 'chan:c', kind: 'channel', id: 'c', name: 'general', subtitle: 'Yard' }

type Props = Partial<ComponentProps<typeof ForwardMessageModal>>

function openDialog(initial: Props = {}) {
  const actions = { onConfirm: vi.fn(), onRetry: vi.fn(), onSendWithout: vi.fn(), onCancel: vi.fn() }
  const dialog = (props: Props) => (
    <ForwardMessageModal target={target('look')} destinations={[KIT, GENERAL]} carriesMedia {...actions} {...props} />
  )
  const { rerender } = render(dialog(initial))
  return { ...actions, show: (props: Props) => rerender(dialog(props)) }
}

const button = (name: string | RegExp) => screen.getByRole('button', { name })
const dialogText = () => screen.getByRole('dialog').textContent

test.each([
  [' KIT ', 'kit'],
  ['yard', 'general Yard'],
])('the filter "%s" leaves %s', async (query, name) => {
  openDialog()
  await userEvent.keyboard(query)
  expect(within(screen.getByRole('list')).getAllByRole('button')).toEqual([button(name)])
  await userEvent.keyboard('?')
  expect(dialogText()).toContain(`No conversation matches “${query}?”.`)
})

test.each([
  [false, 0, "lookThe 2 attachments won't be forwarded — only the text."],
  [false, 1, "lookThe 3 attachments won't be forwarded"],
  [true, 1, 'look2 attachmentsOne attachment was already missing'],
])('with media carried: %s and %i lost before, the preview reads "%s"', (carriesMedia, priorDropped, text) => {
  openDialog({ carriesMedia, target: { ...target('look', attachment('a'), attachment('b')), priorDropped } })
  expect(dialogText()).toContain(`Forwarded from Ilvo${text}`)
})

test('a problem leaves the rows usable; trying again locks them and moves the focus to the busy one', async () => {
  const without = { mode: 'drop', count: 1 } as const
  const { show, onConfirm, onRetry } = openDialog({
    sending: { kind: 'problem', dest: KIT, text: 'Not yet.', retryable: true, without },
  })
  expect([screen.getByRole('alert').textContent, button('Forward without it').className]).toEqual([
    'Not yet.',
    'ghost small',
  ])
  await userEvent.click(button('general Yard'))
  await userEvent.click(button('Try again'))
  expect(onRetry).toHaveBeenCalledOnce()

  show({ sending: { kind: 'busy', destRef: KIT.ref } })
  expect(document.activeElement).toBe(button('kit Forwarding the attachments…'))
  await userEvent.click(button('general Yard'))
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith(GENERAL)
})
