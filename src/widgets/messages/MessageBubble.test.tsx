import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useEffect } from 'react'
import { expect, test, vi } from 'vitest'
import { ForwardProvider, useForwardTarget } from '../forwarding/index.ts'
import { MessageBubble } from './MessageBubble.tsx'
import { ThreadScrollHoldContext } from './scroll-hold.ts'
import { rowProps } from './test-rows.ts'
import type { MessageBubbleProps, RowMessage } from './types.ts'

type Case = [name: string, message: Partial<RowMessage>, props: Partial<MessageBubbleProps>, expected: string]

const MINE = { fromUserId: 'me' }
const DIE = { body: '🎲', dice: { kind: 'die', value: 4 } }
const act = () => {}
const row = () => screen.getByRole('article')
const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))

function choose(entry: string) {
  fireEvent.contextMenu(row())
  fireEvent.click(screen.getByText(entry))
}

test.each<Case>([
  ['theirs', {}, {}, '+ Reply, Forward, Copy text, Pin message'],
  ['own', { ...MINE, pinnedAt: 1 }, {}, '+ Reply, Forward, Copy text, Unpin message, Edit message, Delete message'],
  ['pending', MINE, { pending: true }, 'Copy text'],
  ['private', {}, { privateReply: true, canModerate: true }, 'Copy text'],
  ['unopened', { ...MINE, secret: { notice: 'No key' } }, { onForwardOut: act }, '+ Pin message'],
  ['secret', { secret: {} }, {}, '+ Reply, Copy text, Pin message'],
  ['secret, may leave', { secret: {} }, { onForwardOut: act }, '+ Reply, Forward, Copy text, Pin message'],
  ['a roll', { ...MINE, ...DIE }, { canPin: false }, '+ Reply, Copy text, Delete message'],
  [
    'an unknown game',
    { ...MINE, dice: { kind: 'chess', value: 1 } },
    { canPin: false },
    '+ Reply, Forward, Copy text, Edit message, Delete message',
  ],
  [
    'own forward',
    { ...MINE, forwardedFrom: { authorName: 'Bea' } },
    { canPin: false },
    '+ Reply, Forward, Copy text, Delete message',
  ],
  [
    'read-only',
    MINE,
    { canEdit: false, canPin: false, canReact: false, onReply: undefined },
    'Forward, Copy text, Delete message',
  ],
  [
    'moderated',
    { body: ' ' },
    { canModerate: true, onBanAuthor: act },
    '+ Reply, Copy text, Pin message, Delete (moderator), Ban from community',
  ],
  [
    'by an AI',
    { ai: { tokenName: 'Scribe' } },
    { onStopAi: act, conversationRef: undefined },
    '+ Reply, Copy text, Pin message, Stop AI messages from Ada',
  ],
])('the menu of a row: %s', (_, message, props, expected) => {
  render(<MessageBubble {...rowProps(message, props)} />)
  fireEvent.contextMenu(row())
  const entries = [...document.querySelectorAll('[role="menu"] > button')].map((one) => one.textContent.trim())
  expect((screen.queryByLabelText('More emoji') ? '+ ' : '') + entries.join(', ')).toBe(expected)
})

const REPLY = { id: 'q', fromUserId: 'bot', body: ' ' }
const resolveAuthor = (id: string) => ({ name: id, isBot: id === 'bot' })

test.each<Case>([
  ['reply to a bot', { replyTo: REPLY }, { resolveAuthor }, 'botBOT📷 AttachmentHello'],
  ['reply to nobody', { replyTo: { id: 'q', body: 'Hm' } }, { resolveAuthor }, 'UnknownHmHello'],
  ['blocked reply', { replyTo: REPLY }, { replyBlocked: true }, 'Blocked messageHello'],
  [
    'deleted reply',
    { replyTo: { id: 'q', deleted: true } },
    { replyBlocked: true },
    'Original message was deletedHello',
  ],
  [
    'command',
    { interaction: { userId: 'u', command: 'say', options: [{ name: 'what', value: 'a "b"' }] } },
    {},
    `Someone used /say what:"a 'b'"Hello`,
  ],
  [
    'forward',
    { forwardedFrom: { authorName: 'Bea', sourceKind: 'group', droppedAttachments: 2 } },
    {},
    'Forwarded from Bea the group unnamed2 images not forwardedHello',
  ],
  [
    'claimed forward',
    { forwardedFrom: { authorName: 'Bea' }, secret: { forwardClaim: { label: 'Claimed', tip: '' } } },
    {},
    'ClaimedHello',
  ],
  ['unopened', { secret: { notice: 'No key', notes: ['Late'] }, editedAt: 1 }, {}, 'No keyLate'],
  ['no words', { body: ' ', editedAt: 1 }, {}, ''],
  ['no header', { pinnedAt: 1, ai: { tokenName: 'T' }, editedAt: 1 }, {}, "Sent by Ada's AI (T)PinnedHello(edited)"],
])('what a row says: %s', (_, message, props, expected) => {
  render(<MessageBubble {...rowProps(message, { startsGroup: false, ...props })} />)
  expect(row().querySelector('.group-msg-body')?.textContent).toBe(expected)
})

test('a secret row that did not open names no author, not even oneself', () => {
  render(<MessageBubble {...rowProps({ ...MINE, fromKind: 'bot', secret: { notice: 'No key' } })} />)
  expect(row().textContent).toMatch(/^\d\d:\d\dNo key$/)
  expect(row().classList).toContain('theirs')
})

test('a blocked row shows nothing until asked, then names its author; blocking again hides it', async () => {
  const props = rowProps({ pinnedAt: 1, replyTo: { id: 'q', ...MINE } }, { startsGroup: false })
  const { rerender } = render(<MessageBubble {...props} blocked />)
  await userEvent.hover(row())
  fireEvent.contextMenu(row())
  expect(document.body.textContent).toBe('Blocked messageShow')
  expect(screen.getAllByRole('button')).toHaveLength(1)
  expect(row().classList).not.toContain('mentions-me')

  await press('Show blocked message')
  expect(document.activeElement).toBe(row())
  expect([screen.getAllByText('Ada').length, screen.getAllByText('Pinned').length]).toEqual([1, 1])
  expect(row().classList).toContain('mentions-me')

  rerender(<MessageBubble {...props} />)
  rerender(<MessageBubble {...props} blocked />)
  expect(row().textContent).toBe('Blocked messageShow')
})

test('a long body loads, fails, is asked for again, opens in place, and closes when it is edited', async () => {
  const hold = vi.fn()
  const props = rowProps({ body: 'It begins', fullLen: 12_000, editedAt: 3 })
  const view = (more: Partial<MessageBubbleProps>) => (
    <ThreadScrollHoldContext value={hold}>
      <MessageBubble {...props} onLoadFull={load} {...more} />
    </ThreadScrollHoldContext>
  )
  const load = vi.fn(() => rerender(view({ fullStatus: 'loading' })))
  const { rerender } = render(view({}))

  await press('Show more · 12,000 characters')
  await press('Loading the rest…')
  rerender(view({ fullStatus: 'failed' }))
  await press(/try again/)
  expect(load.mock.calls).toEqual([
    [props.m.id, 3],
    [props.m.id, 3],
  ])

  const ready = { fullStatus: 'ready', fullText: 'It begins and ends' } as const
  rerender(view(ready))
  rerender(view({ ...ready, searchCls: 'search-match' }))
  screen.getByText('It begins and ends')
  expect(hold).toHaveBeenCalledOnce()

  rerender(view({ ...ready, m: { ...props.m, editedAt: 4 } }))
  screen.getByText('It begins')
})

test.each<Case>([
  ['a roll', DIE, {}, '🎲 4'],
  ['a long body', { fullLen: 3000 }, { onFetchFull: async () => '**All** of it' }, 'All of it'],
  ['a preview', { fullLen: 3000 }, { onFetchFull: async () => null }, 'message continues'],
])('copying %s', async (_, message, props, expected) => {
  vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(new Error('plain text only'))
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  render(<MessageBubble {...rowProps(message, props)} />)
  choose('Copy text')
  await screen.findByText('Copied')
  expect(writeText).toHaveBeenLastCalledWith(expect.stringContaining(expected))
})

function ForwardDialog({ onTarget }: { onTarget(target: unknown): void }) {
  const { target, setSupported } = useForwardTarget()
  useEffect(() => setSupported({ forwarding: true, media: false }), [setSupported])
  onTarget(target)
  return null
}

test('a forward of a forward names the first author, and keeps what was already dropped', async () => {
  const seen = vi.fn()
  render(
    <ForwardProvider>
      <ForwardDialog onTarget={seen} />
      <MessageBubble {...rowProps({ forwardedFrom: { authorName: 'Bea', droppedAttachments: 2 } })} />
    </ForwardProvider>,
  )
  choose('Forward')
  const target = { ref: 'group:g', authorName: 'Bea', senderId: 'ada', priorDropped: 2 }
  await waitFor(() => expect(seen).toHaveBeenLastCalledWith(expect.objectContaining(target)))
})

test('a double-click replies on the ground only, and selected text keeps the row’s menu away', async () => {
  const props = rowProps({ reactions: [{ emoji: '🔥', userId: 'ada' }] }, { canReact: false })
  render(<MessageBubble {...props} />)
  await press('🔥 reaction, 1')
  expect(props.onReact).not.toHaveBeenCalled()

  await userEvent.dblClick(screen.getByText('Hello'))
  expect(props.onReply).not.toHaveBeenCalled()
  await userEvent.dblClick(row())
  expect(props.onReply).toHaveBeenCalledExactlyOnceWith(props.m)

  getSelection()?.selectAllChildren(screen.getByText('Hello'))
  fireEvent.contextMenu(row())
  expect(screen.queryByRole('menu')).toBeNull()
})
