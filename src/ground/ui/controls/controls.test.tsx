import { act, render, renderHook, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type SyntheticEvent, useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Button, Field, Segmented, StatusLine, TimeField, Toggle, useCopyFeedback, writeClipboard } from './index.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  [{}, { pressed: 1, focused: true }],
  [{ loading: true }, { pressed: 0, focused: false }],
  [{ unavailable: true }, { pressed: 0, focused: true }],
  [
    { unavailable: true, loading: true },
    { pressed: 0, focused: true },
  ],
])('a submit button with %o', async (props, { pressed, focused }) => {
  const onClick = vi.fn()
  const onSubmit = vi.fn((event: SyntheticEvent) => event.preventDefault())
  render(
    <form onSubmit={onSubmit}>
      <Button type="submit" onClick={onClick} {...props}>
        Send
      </Button>
    </form>,
  )
  await userEvent.tab()
  expect(document.activeElement === screen.getByRole('button')).toBe(focused)
  await userEvent.click(screen.getByRole('button'))
  expect(onClick).toHaveBeenCalledTimes(pressed)
  expect(onSubmit).toHaveBeenCalledTimes(pressed)
})

test('a toggle is pressed by its text, and a segment reports even the current value', async () => {
  const heard = vi.fn()
  render(
    <>
      <Toggle checked={false} onChange={heard}>
        Sound
      </Toggle>
      <Segmented
        label="Days"
        options={[
          { value: 0, label: 'Never' },
          { value: 7, label: 'Week' },
        ]}
        value={0}
        onPick={heard}
      />
    </>,
  )
  await userEvent.click(screen.getByText('Sound'))
  await userEvent.click(screen.getByRole('button', { pressed: true }))
  expect(heard.mock.calls).toEqual([[true], [0]])
})

test('a field is described by its hint, then by its error, which arrives in a region that was already there', () => {
  const { container, rerender } = render(<Field label="Server" hint="Ask your admin" />)
  const region = container.querySelector('[aria-live]')
  screen.getByRole('textbox', { name: 'Server', description: 'Ask your admin' })

  rerender(<Field label="Server" hint="Ask your admin" error="Not an address" />)
  expect(screen.getByRole('textbox', { description: 'Not an address' }).getAttribute('aria-invalid')).toBe('true')
  expect(region?.textContent).toBe('Not an address')
})

test('a status line that is mounted with its text shows it at once, and speaks it a moment later', () => {
  vi.useFakeTimers()
  render(<StatusLine>Offline</StatusLine>)
  expect(screen.getByText('Offline').getAttribute('aria-hidden')).toBe('true')
  act(() => vi.runAllTimers())
  expect(screen.getByText('Offline').getAttribute('aria-hidden')).toBeNull()
})

test('the copied state follows the latest copy, and each copy starts its time again', async () => {
  vi.useFakeTimers()
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const { result } = renderHook(() => useCopyFeedback())

  for (const key of ['link', 'handle', 'handle']) {
    await act(() => result.current.copy('text', key))
    act(() => vi.advanceTimersByTime(1499))
    expect(result.current.copied).toBe(key)
  }
  act(() => vi.advanceTimersByTime(1))
  expect(result.current.copied).toBe(false)
})

test('refused formatting falls back to plain text, and a copy that fails altogether claims nothing', async () => {
  vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(new Error('no html'))
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValueOnce(new Error('denied'))
  const { result } = renderHook(() => useCopyFeedback())

  await act(() => result.current.copy('secret'))
  expect(result.current.copied).toBe(false)

  await act(() => result.current.copy({ plain: 'tide', html: '<b>tide</b>' }))
  expect(writeText).toHaveBeenLastCalledWith('tide')
  expect(result.current.copied).toBe(true)
})

test.each([
  ['nothing happens', () => {}, ['late']],
  ['a selection is copied', () => document.body.dispatchEvent(new Event('copy', { bubbles: true })), []],
  ['another button copies', () => writeClipboard('newer'), ['newer']],
  ['the person turns to another program', () => window.dispatchEvent(new Event('blur')), []],
])('a text that comes late, while %s, replaces nothing newer', async (_what, happens, written) => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const { result } = renderHook(() => useCopyFeedback())
  const coming = Promise.resolve()
    .then(happens)
    .then(() => 'late')
  await act(() => result.current.copy(coming))
  expect(writeText.mock.calls.flat()).toEqual(written)
  expect(result.current.copied).toBe(written.includes('late'))
})

function StartField({ onTime }: { onTime(time: string): void }) {
  const [time, setTime] = useState('08:05')
  return (
    <TimeField
      label="Start"
      value={time}
      onTime={(next) => {
        onTime(next)
        setTime(next)
      }}
    />
  )
}

test.each([
  ['17:00', ['17:00'], '17:00'],
  ['1700', ['17:00'], '17:00'],
  ['9', [], '09:00'],
  ['9.30', [], '09:30'],
  ['25:00', [], ''],
  ['{ArrowUp}{ArrowUp}{ArrowDown}', ['08:15', '08:30', '08:15'], '08:15'],
  ['{Backspace}{Backspace}30', ['08:30'], '08:30'],
  ['{ArrowLeft}{ArrowLeft}14', [], '14:00'],
  ['{ArrowLeft}{ArrowLeft}45', [], '08:45'],
  ['30{ArrowUp}', ['08:45'], '08:45'],
])('a click and "%s" over 08:05 gives %j, and %s once the field is left', async (keys, whileTyping, left) => {
  const onTime = vi.fn<(time: string) => void>()
  render(<StartField onTime={onTime} />)
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Start' })
  await userEvent.click(field)
  await userEvent.keyboard(keys)
  expect(onTime.mock.calls.flat()).toEqual(whileTyping)
  await userEvent.tab()
  expect(field.value).toBe(left)
})

test('digits typed over the selected hour go on into the minutes', async () => {
  render(<StartField onTime={() => {}} />)
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Start' })
  await userEvent.click(field)
  field.setSelectionRange(0, 2)
  await userEvent.keyboard('1345{Tab}')
  expect(field.value).toBe('13:45')
})
