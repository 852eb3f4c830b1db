import { act, fireEvent, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { ADA, testDms } from '../../../domains/dms/test-dms.ts'
import { accountDraftKey, writeDraft } from '../../../domains/drafts/index.ts'
import { messageAt, ownMessageAt, range } from '../../../ground/chat/test-messages.ts'
import { ConfirmProvider } from '../../../ground/ui/feedback/index.ts'
import { rowOf } from '../../../widgets/messages/row/facts.ts'
import { DmHeader } from './DmHeader.tsx'
import { DmThreadHost, type DmThreadHostProps } from './DmThreadHost.tsx'

// Only to count: each is called once for every draw of a row, and of the thread.
vi.mock('../../../widgets/messages/row/facts.ts', { spy: true })
vi.mock('./DmHeader.tsx', { spy: true })
const rowsDrawn = () =>
  vi
    .mocked(rowOf)
    .mock.calls.splice(0)
    .map(([{ m }]) => m.id)

type TestDms = ReturnType<typeof testDms>
type HostProps = Partial<DmThreadHostProps>

/** The conversation with Ada over the real slices; the test acts as the server. */
function open(dms: TestDms, props: HostProps = {}) {
  const { wrapper, hear } = playDomains(
    { connection: { features: { jumpToMessage: true } } },
    { sources: { dms: dms.api } },
  )
  const page = (host: HostProps) => (
    <ConfirmProvider>
      <DmThreadHost friend={ADA} selfId="me" unreadCount={0} {...host} />
    </ConfirmProvider>
  )
  const { unmount, rerender } = render(page(props), { wrapper })
  return {
    close: unmount,
    change: (changed: HostProps) => rerender(page(changed)),
    hear: (frame: ServerFrame) =>
      act(() => {
        dms.handle(frame)
        hear(frame)
      }),
  }
}

function holding(times: number[]) {
  const dms = testDms()
  dms.page(times, { hasMore: false })
  return dms
}

const field = (name = 'Message Ada') => screen.getByRole('textbox', { name })
const write = (text: string) => act(() => writeDraft(accountDraftKey('me', 'dm:ada'), text))
const sent = (dms: TestDms) => dms.takeSent().filter(({ type }) => type !== 'dm-typing')
const afterDivider = () =>
  screen.getByText(/new messages?$/, { selector: 'p' }).nextElementSibling?.getAttribute('data-mid')

test('a change of the draft redraws no row, a new message one, and typing or presence none', async () => {
  const thread = open(holding(range(1, 40)))
  rowsDrawn()
  vi.mocked(DmHeader).mockClear()

  write('hello')
  await within(field()).findByText('hello')
  expect(DmHeader).not.toHaveBeenCalled()
  write('')

  thread.hear({ type: 'dm-typing', fromUserId: 'ada', isTyping: true })
  thread.change({ friend: { ...ADA, status: 'away' } })
  expect(rowsDrawn()).toEqual([])

  thread.hear({ type: 'dm', message: messageAt(41) })
  expect(rowsDrawn()).toEqual(['m41'])
  thread.hear({ type: 'dm-reaction', messageId: 'm7', emoji: '👍', userId: 'ada', add: true })
  expect(rowsDrawn()).toEqual(['m7'])
})

test('a conversation that holds thousands of messages opens with a page of rows, and jumps into the rest', async () => {
  const dms = holding(range(1, 3000))
  dms.receive(messageAt(3001, { replyTo: { id: 'm2900', fromUserId: 'ada', body: 'earlier' } }))
  open(dms)
  expect(screen.getAllByRole('article')).toHaveLength(50)

  await userEvent.click(screen.getByTitle('Jump to the original message'))
  expect(document.querySelector('.jump-flash')?.textContent).toContain('text 2900')
  expect(sent(dms)).toEqual([])
})

test('a jump to just before the held messages lands, though its window reaches into them', async () => {
  const dms = testDms()
  dms.page(range(10, 60))
  dms.receive(messageAt(61, { replyTo: { id: 'm9', fromUserId: 'ada', body: 'earlier' } }))
  open(dms)
  await userEvent.click(screen.getByTitle('Jump to the original message'))
  act(() => dms.page(range(1, 33), { aroundId: 'm9', hasMore: false, hasMoreNewer: true }))
  expect(document.querySelector('.jump-flash')?.textContent).toContain('text 9')
})

test('unsent words come back with their conversation, and only for their writer', () => {
  const first = open(holding([1]))
  write('private')
  first.close()

  const nextPerson = open(holding([1]), { selfId: 'someone else' })
  expect(field().textContent).toBe('')
  nextPerson.close()

  open(holding([1]))
  expect(field().textContent).toBe('private')
  write('')
})

test('an edit that crosses one made elsewhere comes back with its words, and can then replace it', async () => {
  const dms = holding([])
  dms.receive(ownMessageAt(1, { body: 'at six' }))
  const thread = open(dms)
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(sent(dms)).toEqual([])

  await userEvent.keyboard('{ArrowUp} sharp')
  thread.hear({ type: 'dm-edited', messageId: 'm1', body: 'at seven', editedAt: 9 })
  await userEvent.keyboard('{Enter}')
  expect(sent(dms)).toMatchObject([{ newBody: 'at six sharp', baseEditedAt: 0 }])

  thread.hear({ type: 'message-edit-rejected', ref: 'dm:ada', messageId: 'm1', reason: 'stale' })
  expect(screen.getByRole('alert').textContent).toContain('edited somewhere else')
  await userEvent.click(screen.getByRole('textbox', { name: 'Edit your message' }))
  await userEvent.keyboard('{Enter}')
  expect(sent(dms)).toMatchObject([{ newBody: 'at six sharp', baseEditedAt: 9 }])
  expect(document.activeElement).toBe(field())
})

test('a refused edit can also replace a version that this device never heard of', async () => {
  const dms = holding([])
  dms.receive(ownMessageAt(1, { body: 'at six' }))
  const thread = open(dms)
  await userEvent.keyboard('{ArrowUp} sharp{Enter}')
  thread.hear({ type: 'message-edit-rejected', ref: 'dm:ada', messageId: 'm1', reason: 'stale' })
  await userEvent.click(screen.getByRole('textbox', { name: 'Edit your message' }))
  await userEvent.keyboard('{Enter}')
  expect(sent(dms).map((edit) => 'baseEditedAt' in edit)).toEqual([true, false])
})

test('what was typed into an edit outlasts a look at a far message, and another edit', async () => {
  const dms = holding(range(1, 3000))
  dms.receive(ownMessageAt(3001, { body: 'at six' }))
  dms.receive(ownMessageAt(3002, { body: 'by the crane' }))
  dms.receive(messageAt(3003, { replyTo: { id: 'm100', fromUserId: 'ada', body: 'earlier' } }))
  open(dms)
  await userEvent.keyboard('{ArrowUp}, below')
  await userEvent.click(screen.getByTitle('Jump to the original message'))
  expect(screen.queryByText('by the crane, below')).toBeNull()
  await userEvent.click(screen.getByText('Jump to present'))
  fireEvent.contextMenu(screen.getByText('at six'))
  await userEvent.click(screen.getByText('Edit message'))
  expect(field('Edit your message').textContent).toBe('at six')

  await userEvent.keyboard('{Escape}{ArrowUp}{Enter}')
  expect(sent(dms)).toMatchObject([{ newBody: 'by the crane, below', baseEditedAt: 0 }])
  await userEvent.keyboard('{ArrowUp}')
  expect(field('Edit your message').textContent).toBe('by the crane')
})

test('a failed send is retried under its nonce, and discarded only after a question', async () => {
  const dms = holding([1])
  const clientNonce = dms.write('only copy')
  const thread = open(dms)
  thread.hear({ type: 'dm-rejected', toUserId: 'ada', clientNonce, reason: 'throttled' })
  dms.takeSent()
  await userEvent.click(screen.getByText('Retry'))
  expect(sent(dms)).toMatchObject([{ body: 'only copy', clientNonce }])

  thread.hear({ type: 'dm-rejected', toUserId: 'ada', clientNonce, reason: 'not-friends' })
  expect(screen.queryByText('Retry')).toBeNull()
  await userEvent.click(screen.getByText('Discard'))
  screen.getByText('only copy')
  await userEvent.click(within(screen.getByLabelText('Discard this message?')).getByText('Discard'))
  expect(screen.queryByText('only copy')).toBeNull()
})

test('a sent message stays the row that waited, so that it is not read out again', () => {
  const dms = holding([1])
  const clientNonce = dms.write('hello')
  const thread = open(dms)
  const row = () => screen.getByText('hello').closest('article')
  const waiting = row()
  thread.hear({ type: 'dm', message: ownMessageAt(2, { body: 'hello', clientNonce }) })
  expect([row()?.dataset.mid, row() === waiting]).toEqual(['m2', true])

  const messages = [messageAt(1), ownMessageAt(2, { body: 'hello', editedAt: 3 })]
  thread.hear({ type: 'dm-history', withUserId: 'ada', messages, hasMore: false })
  expect([screen.getAllByText('(edited)').length, row() === waiting]).toEqual([1, true])
})

test('a message keeps its row when its own send is read from the stored queue after it', () => {
  const dms = holding([1])
  const thread = open(dms)
  const fields = { body: 'hello', clientNonce: 'n1' }
  thread.hear({ type: 'dm', message: ownMessageAt(2, fields) })
  const [row] = screen.getAllByRole('article').slice(-1)
  act(() => dms.restoreOutbox([{ msg: { type: 'dm-send', toUserId: 'ada', ...fields }, queuedAt: 1 }]))
  thread.hear({ type: 'dm', message: messageAt(3) })
  expect(screen.getAllByRole('article')[1]).toBe(row)
})

test('after an outage the divider waits for the missed messages, and outlasts the deletion of the first', () => {
  const dms = holding([1, 2, 3])
  dms.connect()
  const thread = open(dms, { unreadCount: 2 })
  expect(screen.queryByText(/new message/)).toBeNull()

  act(() => dms.page(range(1, 5), { hasMore: false }))
  expect(afterDivider()).toBe('m4')
  thread.hear({ type: 'dm-deleted', messageId: 'm4' })
  expect(afterDivider()).toBe('m5')
  screen.getByText('1 new message', { selector: 'p' })
})

test('own messages neither shift the divider nor count as new', () => {
  const dms = testDms()
  const messages = [messageAt(1), messageAt(2), messageAt(3, { fromUserId: 'kit' }), messageAt(4)]
  dms.page([], { messages, hasMore: false })
  open(dms, { selfId: 'kit', unreadCount: 2 })
  expect(afterDivider()).toBe('m2')
  screen.getByText('2 new messages', { selector: 'p' })
})

test('a conversation is called empty only once the server has said so', () => {
  const dms = testDms()
  open(dms)
  expect(screen.queryByText(/start of your chat/)).toBeNull()
  act(() => dms.page([], { hasMore: false }))
  screen.getByText('This is the start of your chat with Ada')
})
