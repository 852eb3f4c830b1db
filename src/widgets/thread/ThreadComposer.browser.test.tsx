import { fireEvent, screen } from '@testing-library/react'
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { playDomains } from '../../app/test-domains.tsx'
import { takeDraft, writeDraft } from '../../domains/drafts/index.ts'
import { messagesAt } from '../../ground/chat/test-messages.ts'
import { createStore } from '../../ground/state/store.ts'
import { drawPage } from '../../ground/ui/overlay/test-page.tsx'
import { EVERYBODY } from './new-readers.ts'
import { TestThread, type TestThreadState } from './test-thread.tsx'

test('keys redraw nothing but the composer; Enter sends, but not with Shift, in an input method or over the limit', async () => {
  const onSend = vi.fn()
  const header = vi.fn(() => null)
  const state = createStore<TestThreadState>({ messages: messagesAt([1]), textCap: 10, onSend })
  const { wrapper: Domains } = playDomains()
  await drawPage(
    <Domains>
      <TestThread state={state} header={header} composer={{ placeholder: 'Message', onTyping() {} }} />
    </Domains>,
  )
  await userEvent.click(screen.getByRole('textbox'))
  header.mockClear()
  await userEvent.keyboard(' {Enter}one{Shift>}{Enter}{/Shift}two')
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter', isComposing: true })
  expect(header).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}12345678901{Enter}')
  expect(onSend.mock.calls).toEqual([['one\ntwo', undefined]])
  await userEvent.keyboard('{Backspace}{Enter}')
  expect(onSend).toHaveBeenLastCalledWith('1234567890', undefined)
})

test('someone mentioned in a draft is still mentioned after a look at another conversation', async () => {
  const onSend = vi.fn()
  const state = createStore<TestThreadState>({ messages: messagesAt([1]), draftKey: 'mention', onSend })
  const { wrapper: Domains } = playDomains()
  const bea = { userId: 'bea', name: 'Bea' }
  const open = () =>
    drawPage(
      <Domains>
        <TestThread state={state} composer={{ onTyping() {}, autoFocus: true, mentionCandidates: [bea] }} />
      </Domains>,
    )
  const { unmount } = await open()
  await userEvent.keyboard('@b{Enter}look')
  unmount()
  await open()
  await userEvent.keyboard('!{Enter}')
  expect(onSend.mock.calls).toEqual([['@Bea look!', { mentions: [bea] }]])
})

test('a caption that comes back leaves the caret to whoever is typing, and both texts their mentions', async () => {
  const onSend = vi.fn()
  const state = createStore<TestThreadState>({ messages: messagesAt([1]), draftKey: 'caption', onSend })
  const { wrapper: Domains } = playDomains()
  const [bea, cy] = [
    { userId: 'bea', name: 'Bea' },
    { userId: 'cy', name: 'Cy' },
  ]
  await drawPage(
    <Domains>
      <TestThread state={state} composer={{ onTyping() {}, autoFocus: true, mentionCandidates: [bea, cy] }} />
    </Domains>,
  )
  await userEvent.keyboard('@b{Enter}look')
  const settle = takeDraft('caption', [bea], false)
  await userEvent.keyboard('@c{Enter}no')
  settle(false)
  await userEvent.keyboard('w{Enter}')
  expect(onSend.mock.calls).toEqual([['@Cy now\n@Bea look', { mentions: [cy, bea] }]])
})

/** The readers' news. */
const newcomers = (...names: string[]) => new Map(names.map((name) => [name, `${name} is here.`]))

test('a line that was begun before somebody came to read along waits for a second Enter', async () => {
  const onSend = vi.fn()
  const state = createStore<TestThreadState>({ messages: messagesAt([1]), onSend })
  const { wrapper: Domains } = playDomains()
  const thread = (...names: string[]) => (
    <StrictMode>
      <Domains>
        <TestThread state={state} composer={{ onTyping() {}, autoFocus: true, readers: newcomers(...names) }} />
      </Domains>
    </StrictMode>
  )
  const { rerender } = await drawPage(thread('Bea'))
  rerender(thread('Bea'))
  await userEvent.keyboard('about Zed')
  rerender(thread('Bea', 'Zed'))
  await userEvent.keyboard('{Enter}')
  expect(screen.getByRole('textbox').textContent).toBe('about Zed')
  await new Promise((done) => setTimeout(done, 1500)) // to read why
  await userEvent.keyboard('{Enter}')
  expect(onSend.mock.calls).toEqual([['about Zed', undefined]])
})

test.each([
  ['before it was begun goes', 'Bea Zed', 'Bea Zed', 1],
  ['while it was written waits', 'Bea', 'Bea Zed', 0],
  ['while one looked elsewhere waits', 'Bea', 'Bea', 0],
])('a line that is finished on a later visit, if Zed came %s', async (draftKey, atFirst, asLeft, timesSent) => {
  const onSend = vi.fn()
  const state = createStore<TestThreadState>({ messages: messagesAt([1]), draftKey, onSend })
  const { wrapper: Domains } = playDomains()
  const thread = (names: string) => (
    <Domains>
      <TestThread
        state={state}
        composer={{ onTyping() {}, autoFocus: true, readers: newcomers(...names.split(' ')) }}
      />
    </Domains>
  )
  const { rerender, unmount } = await drawPage(thread(atFirst))
  await userEvent.keyboard('about Zed')
  rerender(thread(asLeft))
  unmount()
  await drawPage(thread('Bea Zed'))
  await userEvent.keyboard('{Enter}')
  expect(onSend).toHaveBeenCalledTimes(timesSent)
})

test.each([
  ['a newcomer', 'Zed', 0],
  ['everybody', EVERYBODY, 1],
])('a line that was begun before a restart, where %s reads along', async (draftKey, reader, timesSent) => {
  const onSend = vi.fn()
  writeDraft(draftKey, 'about Zed', false)
  const state = createStore<TestThreadState>({ messages: messagesAt([1]), draftKey, onSend })
  const { wrapper: Domains } = playDomains()
  await drawPage(
    <Domains>
      <TestThread state={state} composer={{ onTyping() {}, autoFocus: true, readers: newcomers(reader) }} />
    </Domains>,
  )
  await userEvent.keyboard('{Enter}')
  expect(onSend).toHaveBeenCalledTimes(timesSent)
})
