import { act, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { goBack } from '../../ground/ui/overlay/index.ts'
import { ControlBanner, ControlRequestModal } from './RemoteControl.tsx'

test.each([
  [{ controlledByName: 'Ilvo', controllingName: 'Noor' }, 'alert', 'Ilvo is controlling your screen', 'stop'],
  [{ controlledByName: 'Ilvo', paused: true }, 'alert', 'release your mouse to let Ilvo resume', 'stop'],
  [{ controllingName: 'Noor' }, 'status', "Controlling Noor's screen", 'release'],
])('the banner for %j', async (state, role, text, ending) => {
  const end = vi.fn()
  render(<ControlBanner paused={false} {...state} onStop={() => end('stop')} onRelease={() => end('release')} />)
  expect(screen.getByRole(role).textContent).toContain(text)
  await userEvent.click(screen.getByRole('button'))
  expect(end.mock.calls).toEqual([[ending]])
})

test('a request for control is not answered by stray keys, Back or the backdrop; Escape denies it', async () => {
  const answer = vi.fn()
  render(<ControlRequestModal name="Ilvo" onGrant={() => answer('grant')} onDeny={() => answer('deny')} />)
  await userEvent.keyboard(' {Enter}')
  act(() => goBack())
  await userEvent.click(screen.getByRole('dialog', { name: 'Ilvo requests control' }).parentElement ?? document.body)
  expect(answer).not.toHaveBeenCalled()

  await userEvent.keyboard('{Escape}')
  await userEvent.click(screen.getByRole('button', { name: 'Allow control' }))
  expect(answer.mock.calls).toEqual([['deny'], ['grant']])
})
