import { fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { playDomains } from '../../app/test-domains.tsx'
import { takeDraft } from '../../domains/drafts/index.ts'
import { messagesAt, ownMessageAt } from '../../ground/chat/test-messages.ts'
import { createStore } from '../../ground/state/store.ts'
import { drawPage } from '../../ground/ui/overlay/test-page.tsx'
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
  expect(onSend.mock.calls).toEqual([['@Bea look\n@Cy now', { mentions: [bea, cy] }]])
})

test('Up edits the newest of one’s messages, and no older one while that is on its way', async () => {
  const messages = [ownMessageAt(1), ownMessageAt(2, { body: 'at six' }), ...messagesAt([3])]
  const state = createStore<TestThreadState>({ messages, isSending: true })
  const { wrapper: Domains } = playDomains()
  await drawPage(
    <Domains>
      <TestThread state={state} composer={{ onTyping() {}, autoFocus: true }} />
    </Domains>,
  )
  const edited = () => screen.queryByRole('textbox', { name: 'Edit your message' })?.textContent
  await userEvent.keyboard('{ArrowUp}')
  expect(edited()).toBeUndefined()
  state.update((now) => ({ ...now, isSending: false }))
  await userEvent.keyboard('{ArrowUp}')
  expect(edited()).toBe('at six')
})
