import { render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { RadioButtons } from './index.ts'

const OPTIONS = ['Going', 'Maybe', 'No'].map((label) => ({ value: label, label }))

function Answer() {
  const [answer, setAnswer] = useState('')
  return (
    <>
      <button type="button">Join</button>
      <RadioButtons label="Answer" options={OPTIONS} value={answer} onPick={setAnswer} />
    </>
  )
}

test('the arrow keys choose after Tab, and not after a click', async () => {
  render(<Answer />)
  const checked = () => screen.getByRole('radio', { checked: true }).textContent

  await userEvent.click(screen.getByText('Going'))
  await userEvent.keyboard('{ArrowDown}')
  for (const type of ['focusout', 'focusin'])
    screen.getByText('Going').dispatchEvent(new FocusEvent(type, { bubbles: true }))
  await userEvent.keyboard('{ArrowDown}') // back from another program
  expect(checked()).toBe('Going')

  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Tab}{ArrowDown}{ArrowRight}')
  expect(checked()).toBe('No')
  await userEvent.click(screen.getByText('No'))
  await userEvent.keyboard('{ArrowLeft}')
  expect(checked()).toBe('No')
})
