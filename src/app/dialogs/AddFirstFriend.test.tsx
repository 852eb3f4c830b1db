import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { HANDLE_SHAPE_PROBLEM } from '../../domains/friends/index.ts'
import { friend } from '../../widgets/forwarding/test-forwards.ts'
import { playDomains } from '../test-domains.tsx'
import { AddFirstFriend } from './AddFirstFriend.tsx'
import { ADD_ANSWER_MS } from './add-friend-step.ts'

afterEach(() => vi.useRealTimers())

function start() {
  vi.useFakeTimers()
  const { wrapper, hear, takeSent } = playDomains()
  render(<AddFirstFriend ownHandle="Mirel#2070" />, { wrapper })
  const list = (outgoing: FriendRecord[], friends: FriendRecord[] = []) =>
    hear({ type: 'friend-list', friends, incoming: [], outgoing })
  return { takeSent, hear, list }
}

const field = () => screen.getByRole<HTMLInputElement>('textbox')
const note = () => screen.getByRole('status').textContent
const type = (value: string) => fireEvent.change(field(), { target: { value } })
function add(text: string) {
  type(text)
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
}

test.each([
  ['Kit', HANDLE_SHAPE_PROBLEM],
  [' mIREL #2070', 'That’s your own handle — ask your friend for theirs.'],
])('%s is refused here, until it is edited', (text, problem) => {
  const { takeSent } = start()
  add(text)
  expect([note(), field().getAttribute('aria-invalid')]).toEqual([problem, 'true'])
  expect(takeSent()).toEqual([])
  type('K')
  expect(note()).toBe('')
})

test('one request goes for two presses; a late answer still lands, and spares what was typed since', () => {
  const { takeSent, list, hear } = start()
  add('kit#1234')
  add('KIT#1234')
  expect(takeSent()).toHaveLength(1)
  act(() => vi.advanceTimersByTime(ADD_ANSWER_MS))
  expect(note()).toContain('Couldn’t confirm the request to kit#1234')

  type('Noor#')
  list([friend('Kit')])
  hear({ type: 'friend-error', error: 'request-pending' })
  expect(note()).toContain('Request sent to kit#1234')
  expect(field().value).toBe('Noor#')

  add('Noor#1234')
  expect(note()).toBe('Sending a request to Noor#1234…')
})

test('asking someone who had asked first makes friends; asking a friend is refused', () => {
  const { list, hear } = start()
  add('Kit#1234')
  list([], [friend('Kit')])
  expect([note(), field().value]).toEqual(['You and Kit#1234 are now friends.', ''])

  add('Kit#1234')
  hear({ type: 'friend-error', error: 'already-friends' })
  expect([note(), field().value]).toEqual(["You're already friends.", 'Kit#1234'])
})
