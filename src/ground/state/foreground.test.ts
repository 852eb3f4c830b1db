import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { playMain } from '../../test-bridge.ts'
import { usePageHidden } from './page.ts'

test('a window that is hidden already is known to be, and no late answer undoes a change', async () => {
  const main = playMain()
  main.serve(CH.win.getHidden, () => true)
  const early = renderHook(usePageHidden)
  await act(async () => {})
  expect(early.result.current).toBe(true)

  const answer = main.hold(CH.win.getHidden)
  const late = renderHook(usePageHidden)
  act(() => main.push(CH.win.hidden, false))
  await act(async () => answer(true))
  expect(late.result.current).toBe(false)
})
