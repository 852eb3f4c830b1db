import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { testOptions } from './test-dms.ts'
import { useDmSync } from './use-dm-sync.ts'

test('new callbacks are used at once and change neither the api nor the handler', () => {
  const { result, rerender } = renderHook(useDmSync, { initialProps: testOptions() })
  const first = result.current
  const { sendDm } = first.api.get()
  const options = testOptions()
  rerender(options)
  expect(result.current.api).toBe(first.api)

  act(() => first.handle({ type: 'dm', message: messageAt(1) }))
  expect(options.onDirectMessage).toHaveBeenCalledOnce()
  expect(result.current.api.get().unread).toEqual({ ada: 1 })
  expect(result.current.api.get().sendDm).toBe(sendDm)
  expect(result.current.handle).toBe(first.handle)
})
