import { act, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useWaitingForConnection } from '../../ground/gateway/use-waiting-for-connection.ts'
import { playDomains } from '../test-domains.tsx'
import { ConnectionBanner } from './ConnectionBanner.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const Waiting = () => useWaitingForConnection() && 'waiting'

function start() {
  const { wrapper, play } = playDomains()
  const { container, rerender } = render(null, { wrapper })
  return {
    text: () => container.textContent,
    wait: (ms: number) => act(() => vi.advanceTimersByTime(ms)),
    show(authed: boolean, content = <ConnectionBanner signedIn />) {
      play({ connection: { authed } })
      rerender(content)
    },
  }
}

test('the first connection of each sign-in gets a moment; a drop shows at once', () => {
  const { show, wait, text } = start()
  show(false)
  wait(2999)
  expect(text()).toBe('')
  show(true)
  show(false)
  expect(text()).toMatch(/^Reconnecting…/)

  show(false, <ConnectionBanner signedIn={false} />)
  wait(10_000)
  show(false)
  expect(text()).toBe('')
  wait(3000)
  expect(text()).toMatch(/^Reconnecting…/)
  show(true)
  expect(text()).toBe('')
})

test('the banner says so when the computer loses its network', () => {
  const { show, text } = start()
  show(true)
  show(false)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  act(() => window.dispatchEvent(new Event('offline')))
  expect(text()).toMatch(/^No internet connection/)
})

test('only five seconds offline in one stretch count as waiting', () => {
  const { show, wait, text } = start()
  const after = (authed: boolean, ms: number) => {
    show(authed, <Waiting />)
    wait(ms)
    return text()
  }
  expect([after(false, 4999), after(true, 0), after(false, 4999), after(false, 1)]).toEqual(['', '', '', 'waiting'])
  expect([after(true, 0), after(false, 0)]).toEqual(['', ''])
})
