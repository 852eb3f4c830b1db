import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { MemberPicker } from './MemberPicker.tsx'
import { friend } from './test-forwards.ts'

const press = async (...names: string[]) => {
  for (const name of names) await userEvent.click(screen.getByRole('button', { name }))
}

test('confirms the locked, then the others as last picked, and nobody who has left the list', async () => {
  const onConfirm = vi.fn()
  const picker = (...names: string[]) => (
    <MemberPicker
      title="New group"
      friends={names.map(friend)}
      locked={['noor']}
      withName
      confirmLabel="Create"
      onConfirm={onConfirm}
      onCancel={() => {}}
    />
  )
  const { rerender } = render(picker('Ilvo', 'Kit', 'Noor'))
  await userEvent.keyboard('  {Enter}')
  await press('Noor', 'Create')
  expect(onConfirm).not.toHaveBeenCalled()

  await press('Ilvo', 'Kit', 'Ilvo', 'Ilvo', 'Create')
  expect(onConfirm).toHaveBeenLastCalledWith(['noor', 'kit', 'ilvo'], undefined)

  rerender(picker('Ilvo', 'Noor'))
  await userEvent.type(screen.getByRole('textbox'), 'Crew ')
  await press('Create')
  expect(onConfirm).toHaveBeenLastCalledWith(['noor', 'ilvo'], 'Crew')
})
