import '../../design/index.css'
import { act, renderHook, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { ToastProvider, useToast } from './index.ts'

test('a toast with a whole long message stays inside the smallest window', async () => {
  await page.viewport(820, 540)
  const { result: toast } = renderHook(useToast, { wrapper: ToastProvider })
  act(() => toast.current('Tide and time. '.repeat(130)))
  expect(screen.getByRole('status').getBoundingClientRect().top).toBeGreaterThan(0)
})
