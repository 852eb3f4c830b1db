import { act, render, renderHook, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import { newMessageUuid } from '../../../../shared/secret/ids.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { secretDraftKey, writeDraft } from '../../../domains/drafts/index.ts'
import { KIT_PIN, ME, openThread, said, settle } from '../../../domains/secret/dms/test-threads.ts'
import { playSync } from '../../../domains/secret/identity/test-sync.ts'
import { controllerSlice } from '../../../domains/secret/sync.ts'
import { useCoversConversation } from '../../../ground/state/covered.ts'
import { derived } from '../../../ground/state/source.ts'
import { ConfirmProvider, ToastProvider } from '../../../ground/ui/feedback/index.ts'
import { SecretThreadHost } from './SecretThreadHost.tsx'

const FRIEND = { userId: 'kit', username: 'Kit#0001', displayName: 'Kit', status: 'online' } as const

afterEach(() => {
  vi.unstubAllGlobals()
  writeDraft(secretDraftKey('me', 'kit'), '', false)
  localStorage.clear()
})

async function show(rows: ChatMessage[], unreadCount = 0) {
  const me = await openThread()
  const { controller } = playSync()
  const secret = derived([me.sync], () => ({ state: me.sync.get(), controller }))
  const { wrapper } = playDomains({}, { sources: { secret, secretDms: controllerSlice(me.controller).api } })
  const draw = () =>
    render(
      <ToastProvider>
        <ConfirmProvider>
          <SecretThreadHost friend={FRIEND} selfId="me" unreadCount={unreadCount} />
        </ConfirmProvider>
      </ToastProvider>,
      { wrapper },
    )
  const { unmount } = draw()
  act(() => me.controller.handle({ type: 'dm-history', secret: true, withUserId: 'kit', messages: rows }))
  await act(settle)
  return { ...me, identity: controller, draw, unmount }
}

const composer = () => screen.queryByRole('textbox')

test('what a background window or the settings hide is not reported read until it is seen', async () => {
  const focus = { push(_focused: boolean) {}, answer(_focused: boolean) {} }
  const notifications = {
    dismiss: vi.fn(),
    isFocused: () => new Promise((answer) => Object.assign(focus, { answer })),
    onFocusChanged: (push: unknown) => void Object.assign(focus, { push }),
  }
  vi.stubGlobal('palvorin', { notifications })
  const me = await show([])
  act(() => focus.push(false))
  await act(async () => focus.answer(true))
  const message = said('a', 'hello')
  await act(() => me.hear({ type: 'dm', message }))
  expect(me.sentOf('dm-read')).toEqual([])
  act(() => focus.push(true))
  expect(me.sentOf('dm-read')).toEqual([{ type: 'dm-read', secret: true, withUserId: 'kit', upToTs: message.ts }])
  expect(notifications.dismiss.mock.calls).toEqual([['sdm:kit', message.ts]])

  const settings = renderHook(useCoversConversation)
  await act(() => me.hear({ type: 'dm', message: { ...said('b', 'again'), ts: message.ts + 1 } }))
  expect(me.sentOf('dm-read')).toHaveLength(1)
  settings.unmount()
  expect(me.sentOf('dm-read')).toHaveLength(2)
})

test('rows show what was signed, and the divider stands above the unread ones once they have opened', async () => {
  const uuid = newMessageUuid()
  const reply = said('c', 'the answer', { replyTo: { fromUserId: 'me', uuid } })
  const rows = [said('a', 'the question', { by: ME, uuid }), { ...said('b', 'hidden'), fromUserId: 'me' }, reply]
  await show(
    rows.map((row, at) => ({ ...row, ts: row.ts + at })),
    1,
  )
  const log = screen.getByRole('log')
  expect(log.textContent).toMatch(/the question.*Signature check failed.*1 new message.*the question.*the answer/)
  expect(log.textContent).not.toContain('hidden')
})

test('after an outage, the divider and the read receipt wait for the missed messages', async () => {
  const rows = ['a', 'b', 'c'].map((id, at) => ({ ...said(id, `words ${id}`), ts: at + 1 }))
  const me = await show(rows.slice(0, 2), 1)
  me.unmount()
  const readBefore = me.sentOf('dm-read').length
  await act(me.connect)
  me.draw()
  expect([screen.queryByText('1 new message'), me.sentOf('dm-read').length]).toEqual([null, readBefore])

  await act(() => me.page(rows))
  expect(screen.getByRole('log').textContent).toMatch(/words b.*1 new message.*words c/)
  expect(me.sentOf('dm-read').at(-1)).toMatchObject({ upToTs: 3 })
})

test('a changed number blocks the composer until it is accepted; a red friend leaves only the banner', async () => {
  const me = await show([])
  const accept = vi.spyOn(me.identity, 'acceptChange')
  act(() => me.pin({ ...KIT_PIN, pendingChange: { fromAikPub: 'old', linked: false, wasVerified: false, at: 1 } }))
  await userEvent.click(screen.getByRole('button', { name: 'Compare new number…' }))
  expect([composer(), accept.mock.calls]).toEqual([null, [['kit']]])
  const red = { ...KIT_PIN, tampered: { reason: 'fork', at: 1 }, forked: true } as const
  await act(async () => me.pin(red))
  const banner = () => screen.getByText(/didn’t add up, so sending is blocked/).parentElement ?? document.body
  expect([composer(), within(banner()).queryByRole('button')]).toEqual([null, null])
  // A server that was caught must not get rid of the warning, neither by answering nothing nor by withholding the login.
  const contacts = (state: 'loading' | 'refused') => ({ kit: { pin: red, state } })
  const { vault } = me.sync.get()
  for (const patch of [{ contacts: contacts('loading') }, { contacts: contacts('refused') }, { vault: null }]) {
    await act(async () => me.setIdentity({ claimed: false, ...patch }))
    expect([composer(), within(banner()).queryByRole('button')]).toEqual([null, null])
  }
  await act(async () => me.setIdentity({ contacts: {} }))
  expect([composer(), screen.queryByRole('note')]).toEqual([null, null])
  me.setIdentity({ vault })
  me.setIdentity({ claimed: true })
  await act(async () => me.pin(KIT_PIN))
  expect(composer()).not.toBeNull()
})

test('after "No, this wasn’t me" the thread says why nothing can be sent', async () => {
  const me = await show([])
  const { vault } = me.sync.get()
  if (vault?.kind === 'certified') act(() => me.setIdentity({ vault: { ...vault, disowned: true } }))
  screen.getByText(/^You said your keys were not changed by you\. This device sends nothing/)
  expect([composer(), screen.queryByRole('note')]).toEqual([null, null])
})

test.each([
  ['not set up here', { vault: { kind: 'none' } }],
  ['switched off', { enabled: false }],
] as const)('a chat that is %s waits for no messages, and is not called private', async (_, identity) => {
  const me = await show([])
  me.unmount()
  me.setIdentity({ ...identity, claimed: false })
  me.draw()
  screen.getByRole('heading', { name: /^Secret chat with/ })
  expect(document.body.textContent).not.toContain('Only you and')
})

test('the words of a refused edit return to the draft, and never to storage', async () => {
  const me = await show([said('m', 'typo', { by: ME })])
  await act(() => me.controller.edit('kit', 'm', 'my better words'))
  await act(() => me.hear({ type: 'message-edit-rejected', ref: '', messageId: 'm', reason: 'throttled' }))
  expect(composer()?.outerHTML).toContain('my better words')
  expect(document.body.textContent).toContain('Couldn’t save this edit — too many messages at once')
  expect(JSON.stringify({ ...localStorage })).not.toContain('better')
})

test('a dismissed line stays away, and a vouched key change still shows its own', async () => {
  const me = await show([])
  await userEvent.click(within(screen.getByRole('note')).getByRole('button', { name: 'Dismiss' }))
  me.unmount()
  me.draw()
  expect(screen.queryByRole('note')).toBeNull()
  act(() => me.pin({ ...KIT_PIN, vouched: { fromAikPub: 'old', at: 1 } }))
  within(screen.getByRole('note')).getByRole('button', { name: 'Compare numbers…' })
})
