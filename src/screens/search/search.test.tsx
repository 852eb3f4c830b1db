import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { communityOf, memberOf } from '../../../shared/communities/test-records.ts'
import type { SearchHit } from '../../../shared/frames/index.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { friend } from '../../widgets/forwarding/test-forwards.ts'
import { GlobalSearchPanel } from './GlobalSearchPanel.tsx'
import { groupSearchHits, searchAuthorName } from './hits.ts'
import { searchSnippet } from './snippet.ts'

const FAMILY = '👨‍👩‍👧'
const x = (count: number) => 'x'.repeat(count)

const hit = (conv: string, fromId: string, fields?: Partial<SearchHit>): SearchHit => ({
  conv,
  fromId,
  messageId: `${conv}/${fromId}`,
  body: 'High tide',
  ts: 1,
  ...fields,
})

afterEach(() => vi.useRealTimers())

test.each([
  ['keeps the capitals', 'High TIDE now', 'tide', ['High ', 'TIDE', ' now']],
  ['cuts both sides', `${x(100)}tide${x(200)}`, 'tide', [`…${x(48)}`, 'tide', `${x(120)}…`]],
  ['cuts nothing that fits', `${x(48)}tide${x(120)}`, 'tide', [x(48), 'tide', x(120)]],
  ['shows the start without a match', x(300), 'tide', [x(160), '', '']],
  ['finds nothing for no term', 'tide', '', ['tide', '', '']],
  ['is not shifted by letters that grow', 'İİİİ hello world', 'hello', ['İİİİ ', 'hello', ' world']],
  ['marks a letter that grows', 'to İzmir now', 'İz', ['to ', 'İz', 'mir now']],
  ['splits no emoji', `${FAMILY}${x(44)}tide${x(117)}${FAMILY}`, 'tide', [`…${x(44)}`, 'tide', `${x(117)}…`]],
  ['marks an emoji whole', `a${FAMILY}b`, '👩', ['a', FAMILY, 'b']],
])('a snippet %s', (_, body, term, [before, match, after]) => {
  expect(searchSnippet(body, term)).toEqual({ before, match, after })
})

test('hits are grouped by conversation, and named as far as the lists go', () => {
  const known = {
    selfId: 'me',
    friends: [friend('Kit')],
    groups: { g: groupOf('g', ['Noor'], { name: 'Crew' }) },
    communities: { y: communityOf('y', { name: 'Yard', channels: [{ id: 'c', name: 'general' }] }) },
    rosters: { y: { teun: { ...memberOf('teun'), displayName: 'Teun' } } },
  }
  const hits = [
    hit('dm:kit', 'kit'),
    hit('group:g', 'noor'),
    hit('dm:kit', 'me'),
    hit('group:g', 'kit', { fromKind: 'bot' }),
    hit('chan:c', 'teun', { communityId: 'y' }),
    hit('chan:gone', 'noor', { communityId: 'y' }),
    hit('chan:lost', 'teun'),
    hit('group:constructor', 'noor'),
    hit('dm:rook', 'rook'),
  ]
  const told = groupSearchHits(hits, known).map((group) => [
    group.label,
    group.tag,
    ...group.hits.map((one) => searchAuthorName(one, known, group.communityId)),
  ])
  expect(told).toEqual([
    ['Kit', 'dm:kit', 'Kit', 'You'],
    ['Crew', 'group:g', 'Noor', 'Bot'],
    ['Yard › general', 'channel:y:c', 'Teun'],
    ['Yard › channel', 'channel:y:gone', 'Someone'],
    ['Channel', null, 'Someone'],
    ['Group', 'group:constructor', 'Someone'],
    ['Direct message', 'dm:rook', 'Someone'],
  ])
})

function openPanel() {
  vi.useFakeTimers()
  const server = playDomains()
  const search = vi.fn()
  const play = (state: object) => server.play({ search: { search, ...state } })
  play({})
  const onOpen = vi.fn()
  render(<GlobalSearchPanel selfId="me" onOpen={onOpen} onClose={() => {}} />, { wrapper: server.wrapper })
  const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } })
  return { ...server, play, type, onOpen, searched: () => search.mock.calls.splice(0).flat() }
}

test('the first search starts at once, later ones after a pause, and a dropped one again', () => {
  const { play, type, searched } = openPanel()
  type('t')
  expect([searched(), screen.getByRole('status').textContent]).toEqual([[], 'Keep typing — at least 2 characters.'])
  type('ti')
  expect(searched()).toEqual(['ti'])

  play({ status: 'done', results: [hit('dm:kit', 'kit')] })
  type('tid')
  type('tide')
  expect(screen.getByRole('mark').textContent).toBe('ti')
  act(() => vi.advanceTimersByTime(350))
  expect([searched(), screen.getByRole('mark').textContent]).toEqual([['tide'], 'tide'])

  play({ status: 'idle' })
  expect(searched()).toEqual(['tide'])
})

test('a cut answer says so, and a hit without a place opens nothing', () => {
  const { play, onOpen } = openPanel()
  play({ status: 'done', results: [hit('chan:lost', 'kit')], truncated: true })
  expect(screen.getByRole('status').textContent).toMatch(/^1 result\. Results may be incomplete/)
  fireEvent.click(screen.getByTitle(/^Can’t open/))
  expect(onOpen).not.toHaveBeenCalled()

  play({ status: 'unreachable', results: [hit('dm:kit', 'kit')] })
  expect([screen.getByRole('status').textContent, screen.queryByRole('list')]).toEqual([
    'Couldn’t reach the server.',
    null,
  ])
})

test('an author is named whose community was never opened', () => {
  const { play, hear, takeSent } = openPanel()
  const communityId = 'y'
  hear({ type: 'community-list', communities: [communityOf(communityId, { channels: [{ id: 'c' }] })] })
  play({ status: 'done', results: [hit('chan:c', 'teun', { communityId }), hit('dm:kit', 'kit')] })
  expect(takeSent()).toEqual([{ type: 'community-roster-req', communityId }])
  hear({ type: 'community-roster', communityId, members: [{ ...memberOf('teun'), displayName: 'Teun' }] })
  expect(screen.queryByText('Teun')).not.toBeNull()
})
