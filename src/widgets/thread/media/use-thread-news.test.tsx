import { act, render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { isolate } from '../../../../shared/bidi.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { ToastProvider } from '../../../ground/ui/feedback/index.ts'
import { friend } from '../../forwarding/test-forwards.ts'
import { useThreadNews } from './use-thread-news.ts'

let news: ReturnType<typeof useThreadNews>

function Thread() {
  news = useThreadNews({ conversationRef: 'dm:bea', selfId: 'me' })
  return null
}

const page = (thread?: 'shown') => <ToastProvider>{thread && <Thread />}</ToastProvider>

test('"press Send" is said only while the thread’s own button is on the screen', () => {
  const server = playDomains()
  const befriend = (...names: string[]) =>
    server.hear({ type: 'friend-list', friends: names.map(friend), incoming: [], outgoing: [] })
  const told = () => document.body.textContent
  befriend('Bea', 'Cy')
  const { rerender } = render(page('shown'), { wrapper: server.wrapper })
  act(() => news.recordingKept())
  expect(told()).toContain('press Send')

  rerender(page())
  expect(told()).toBe('')
  act(() => news.recordingKept())
  act(() => news.notSent('Try again.'))
  expect(told()).toBe(`Recording kept in your draft to ${isolate('Bea')}.Not sent to ${isolate('Bea')}. Try again.`)

  befriend('Cy')
  act(() => news.recordingKept())
  expect(told()).toContain("Recording not sent — you can't write in that conversation any more.")
})
