import { act, fireEvent, renderHook, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { goBack } from '../overlay/index.ts'
import { type ConfirmOptions, ConfirmProvider, useAsk, useConfirm } from './index.ts'

function mountConfirm() {
  const clock = manualClock()
  const { result } = renderHook(() => ({ ask: useAsk(), confirm: useConfirm() }), {
    wrapper: ({ children }) => <ConfirmProvider clock={clock}>{children}</ConfirmProvider>,
  })
  const answers: unknown[] = []
  const open = (how: 'ask' | 'confirm') => (options?: Partial<ConfirmOptions>) =>
    act(async () => void result.current[how]({ title: 'Sure?', ...options }).then((answer) => answers.push(answer)))
  return { ask: open('ask'), confirm: open('confirm'), answers, clock }
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

test.each([
  ['the confirming button', () => press('Confirm'), ['confirmed', true]],
  ['the declining button', () => press('Cancel'), ['declined', false]],
  ['Enter, where the focus starts', () => userEvent.keyboard('{Enter}'), ['declined', false]],
  ['the cross', () => press('Close'), ['dismissed', false]],
  ['Escape', () => userEvent.keyboard('{Escape}'), ['dismissed', false]],
  ['Back', () => act(async () => goBack()), ['dismissed', false]],
])('%s answers', async (_, answer, expected) => {
  const { ask, confirm, answers } = mountConfirm()
  for (const open of [ask, confirm]) {
    await open()
    await answer()
  }
  expect(answers).toEqual(expected)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a new question dismisses the waiting one and starts with an empty field', async () => {
  const { ask, answers } = mountConfirm()
  await ask({ confirmWord: 'DELETE' })
  await userEvent.keyboard('DELETE')
  await ask({ confirmWord: 'DELETE' })
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['dismissed'])
  expect(document.activeElement).toHaveProperty('value', '')
})

test('the word has to match exactly, and an input method’s Enter does not confirm', async () => {
  const { ask, answers } = mountConfirm()
  await ask({ confirmWord: 'DELETE' })
  const field = screen.getByRole('textbox', { name: 'Type "DELETE" to confirm' })
  await userEvent.keyboard('delete{Enter}')
  await press('Confirm')
  await userEvent.clear(field)
  await userEvent.keyboard(' DELETE ')
  await act(async () => fireEvent.keyDown(field, { key: 'Enter', isComposing: true }))
  expect(answers).toEqual([])
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['confirmed'])
})

test('a follow-up question ignores presses for half a second, but never Escape', async () => {
  const { ask, answers, clock } = mountConfirm()
  await ask({ followsAnother: true })
  await userEvent.keyboard('{Escape}')
  await ask({ followsAnother: true, initialFocus: 'confirm' })
  clock.advance(499)
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['dismissed'])
  clock.advance(1)
  await userEvent.keyboard('{Enter}')
  expect(answers).toEqual(['dismissed', 'confirmed'])
})

test.each([
  [undefined, 'primary danger'],
  ['primary', 'primary'],
] as const)('with the tone %s the confirming button is "%s"', async (tone, look) => {
  await mountConfirm().ask({ tone, body: 'It can’t be undone.' })
  screen.getByRole('dialog', { name: 'Sure?', description: 'It can’t be undone.' })
  expect(screen.getByRole('button', { name: 'Confirm' }).className).toBe(look)
})
