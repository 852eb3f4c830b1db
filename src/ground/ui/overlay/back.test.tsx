import { act, fireEvent, render, renderHook } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  addBackLayer,
  backState,
  backViaKeyboard,
  goBack,
  setHistoryNavigator,
  useBackLayer,
  useBackState,
} from './back.ts'
import { installBackInputs } from './back-inputs.ts'
import type { BackRank } from './back-stack.ts'

function Holder({ label, onBack }: { label: string; onBack: (() => void) | null }) {
  useBackLayer(true, 'modal', onBack, label)
  return null
}

test('Back undoes the highest rank first, the newest among equals, and then walks the history', () => {
  const undone: string[] = []
  const open = (rank: BackRank, name: string) => {
    const onBack = () => {
      undone.push(name)
      remove()
    }
    const remove = addBackLayer(rank, { onBack })
  }
  onTestFinished(setHistoryNavigator({ back: () => undone.push('history') > 0, peekLabel: () => 'Ilvo' }))
  open('modal', 'older')
  open('viewer', 'viewer')
  open('popover', 'popover')
  open('modal', 'newer')
  expect(backState()).toEqual({ enabled: true, label: 'Back' })

  const unblock = addBackLayer('block', { onBack: null })
  goBack()
  expect([undone, backState()]).toEqual([[], { enabled: false }])
  unblock()

  for (let press = 0; press < 5; press++) goBack()
  expect(undone).toEqual(['viewer', 'popover', 'newer', 'older', 'history'])
  expect(backState()).toEqual({ enabled: true, label: 'Back to Ilvo' })
})

test('a navigator that was replaced cannot remove its successor', () => {
  const first = setHistoryNavigator({ back: () => true, peekLabel: () => 'Ilvo' })
  const second = setHistoryNavigator({ back: () => true, peekLabel: () => 'Noor' })
  first()
  expect(backState().label).toBe('Back to Noor')
  second()
  expect(backState()).toEqual({ enabled: false })
})

test('a redrawn layer shows its latest label and handler, and keeps its age', () => {
  const button = renderHook(useBackState).result
  const older = render(<Holder label="Close A" onBack={vi.fn()} />)
  const newer = render(<Holder label="Close B" onBack={vi.fn()} />)
  older.rerender(<Holder label="Close A" onBack={null} />)
  expect(button.current.label).toBe('Close B')
  newer.unmount()
  expect(button.current).toEqual({ enabled: false })

  const latest = vi.fn()
  older.rerender(<Holder label="Back to the list" onBack={latest} />)
  expect(button.current.label).toBe('Back to the list')
  act(goBack)
  expect(latest).toHaveBeenCalledOnce()
})

test.each([
  [
    { key: 'ArrowLeft', altKey: true },
    { back: true, cancelled: true },
  ],
  [{ key: 'BrowserBack' }, { back: true, cancelled: true }],
  [
    { key: 'ArrowLeft', altKey: true, repeat: true },
    { back: false, cancelled: true },
  ],
  [
    { key: 'ArrowRight', altKey: true },
    { back: false, cancelled: true },
  ],
  [
    { key: 'ArrowLeft', altKey: true, shiftKey: true },
    { back: false, cancelled: false },
  ],
  [
    { key: 'ArrowLeft', altKey: true, ctrlKey: true },
    { back: false, cancelled: false },
  ],
])('the key %j: %j', (key, expected) => {
  let back = false
  onTestFinished(installBackInputs(window))
  const onBack = () => {
    back = backViaKeyboard()
  }
  onTestFinished(addBackLayer('modal', { onBack }))
  const cancelled = !fireEvent.keyDown(document.body, key)
  expect({ back, cancelled }).toEqual(expected)
  expect(backViaKeyboard()).toBe(false)
})
