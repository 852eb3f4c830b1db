import { act, fireEvent, render, screen } from '@testing-library/react'
import Bell from 'lucide-react/icons/bell'
import { Activity, type ComponentProps, type ReactNode, useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { backState, goBack } from '../../ground/ui/overlay/index.ts'
import { SettingsRow } from '../../ground/ui/rows/index.ts'
import { SettingsFrame } from './SettingsFrame.tsx'

type Tab = 'a' | 'b' | 'c'
/** `aside`: behind a call. */
type Changes = Partial<ComponentProps<typeof SettingsFrame<Tab>>> & { aside?: boolean }

const meta = (label: string) => ({ label, icon: Bell, blurb: `All about ${label}.` })
const entry = (tab: Tab, label: string) => ({ id: `${tab}.row`, tab, label, keywords: ['fruit'] })

function Field({ tab }: { tab: Tab }) {
  const [text, setText] = useState('')
  return (
    <SettingsRow
      id={`${tab}.row`}
      control={<input aria-label="Field" value={text} onChange={(event) => setText(event.target.value)} />}
    />
  )
}

function open(first: Changes = {}) {
  const onClose = vi.fn()
  const page = ({ aside, ...changes }: Changes) => (
    <Activity mode={aside ? 'hidden' : 'visible'}>
      <SettingsFrame<Tab>
        texts={{
          dialog: 'Settings',
          nav: 'Tabs',
          search: 'Search',
          close: 'Close',
          noun: 'setting',
          emptyHint: 'Try again.',
          noTab: 'Not allowed.',
        }}
        owner={{ name: 'Mirel', tooltip: 'Mirel#2070' }}
        tabs={{ a: meta('Alpha'), b: meta('Beta'), c: meta('Gamma') }}
        groups={[
          { title: 'First', keys: ['a'] },
          { title: 'Second', keys: ['b', 'c'] },
        ]}
        canOpen={() => true}
        index={[entry('a', 'Apple'), entry('b', 'Banana'), entry('c', 'Cherry')]}
        whenShut="first"
        onClose={onClose}
        {...first}
        {...changes}
      >
        {changes.children ?? first.children ?? (({ tab }) => <Field tab={tab} />)}
      </SettingsFrame>
    </Activity>
  )
  const { rerender } = render(page({}))
  return { onClose, change: (changes: Changes) => act(async () => rerender(page(changes))) }
}

const box = () => screen.getByRole<HTMLInputElement>('searchbox')
const type = (value: string) => fireEvent.change(box(), { target: { value } })
const press = (key: string) => fireEvent.keyDown(box(), { key })
const title = () => screen.getByRole('heading').textContent
const button = (name: string | RegExp) => screen.getByRole('button', { name })
const crumb = () => screen.queryByRole('button', { name: /^Back to/ })
const flashing = () => document.querySelector<HTMLElement>('.set-row-flash')?.dataset.settingId
const back = () => act(() => void goBack())

function goTo(label: string) {
  type(label)
  press('Enter')
}

afterEach(() => void vi.useRealTimers())

test('Back returns one jump, with the focus on that tab, and then closes', () => {
  const { onClose } = open()
  goTo('banana')
  goTo('cherry')
  goTo('cherry')
  expect([title(), backState().label]).toEqual(['Gamma', 'Back to Beta'])

  type('apple')
  expect([crumb(), backState().label]).toEqual([null, 'Back to the pane'])
  back()
  button('Back to Beta').focus()
  back()
  expect([title(), crumb()]).toEqual(['Beta', null])
  expect(document.activeElement).toBe(button('Beta'))
  expect(onClose).not.toHaveBeenCalled()
  back()
  expect(onClose).toHaveBeenCalledOnce()
})

test('a link to another pane goes with its own, and leaves the focus on the tab that it led to', () => {
  open({
    children: ({ tab, jumpToPane }) =>
      tab === 'a' && (
        <button type="button" onClick={() => jumpToPane('c')}>
          See Gamma
        </button>
      ),
  })
  button('See Gamma').focus()
  fireEvent.click(button('See Gamma'))
  expect(document.activeElement).toBe(button('Gamma'))
})

test('a click on a tab, also the current one, forgets the way back', () => {
  open()
  type('fruit')
  expect(screen.getByRole('status').textContent).toBe('3 settings match “fruit”.')
  fireEvent.click(button('Banana Beta'))
  expect(crumb()).not.toBeNull()
  fireEvent.click(button('Beta'))
  expect(crumb()).toBeNull()
})

test('Escape empties the box, even of blanks, before it closes the page; Enter without a hit does nothing', () => {
  const { onClose } = open()
  goTo(' plum ')
  expect(screen.getByRole('status').textContent).toBe('Nothing matches “plum”.')
  screen.getByText('No setting matches “plum”. Try again.')
  type('  ')
  expect(title()).toBe('Alpha')
  press('Escape')
  expect([box().value, onClose.mock.calls.length]).toEqual(['', 0])
  press('Escape')
  expect(onClose).toHaveBeenCalledOnce()
})

test('while a tab is shut the first open one shows, and no crumb leads to a shut one', async () => {
  const { change } = open()
  goTo('cherry')
  await change({ canOpen: (tab) => tab === 'b' })
  expect([title(), crumb(), screen.queryByText('First')]).toEqual(['Beta', null, null])
  await change({ canOpen: () => false })
  expect([title(), screen.queryByRole('textbox')]).toEqual(['Mirel', null])
  screen.getByText('Not allowed.')
  await change({})
  expect(title()).toBe('Gamma')
})

test('a page that stays on a shut tab keeps its head over an empty pane', () => {
  open({ whenShut: 'stay', initialTab: 'c', canOpen: (tab) => tab !== 'c' })
  expect([title(), screen.queryByRole('textbox'), screen.queryByRole('button', { current: 'page' })]).toEqual([
    'Gamma',
    null,
    null,
  ])
})

test('the opening jump opens disclosures and focuses the field; a second jump restarts the flash', () => {
  vi.useFakeTimers()
  open({
    initialJump: 'a.row',
    children: () => (
      <details>
        <details>
          <Field tab="a" />
        </details>
      </details>
    ),
  })
  expect(document.querySelectorAll('details[open]')).toHaveLength(2)
  expect(document.activeElement).toBe(screen.getByLabelText('Field'))
  vi.advanceTimersByTime(1000)
  goTo('apple')
  vi.advanceTimersByTime(1799)
  expect(flashing()).toBe('a.row')
  vi.advanceTimersByTime(1)
  expect(flashing()).toBeUndefined()
})

test('a jump that has landed isn’t repeated when the page returns from behind a call', async () => {
  const { change } = open({ initialJump: 'a.row' })
  const field = screen.getByLabelText('Field')
  expect(document.activeElement).toBe(field)
  await change({ aside: true })
  await change({})
  expect(document.activeElement).not.toBe(field)
})

const outerRow = (inner?: ReactNode) => () => <SettingsRow id="a.row">Outer{inner}</SettingsRow>

test.each([
  ['nothing happens', () => vi.advanceTimersByTime(9999), 'a.row.late'],
  ['a key is pressed in the search box', () => press('x'), 'a.row.late'],
  ['a key is pressed in the pane', () => fireEvent.keyDown(screen.getByText('Outer')), undefined],
  ['the pointer is pressed in the pane', () => fireEvent.pointerDown(screen.getByText('Outer')), undefined],
  ['ten seconds pass', () => vi.advanceTimersByTime(10_000), undefined],
  ['another jump begins', () => goTo('apple'), 'a.row'],
])('a jump to a row that is drawn late, when %s meanwhile', async (_, meanwhile, landedOn) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView').mockClear()
  const { change } = open({ initialJump: 'a.row.late', children: outerRow() })
  expect(scroll.mock.calls).toContainEqual([{ block: 'start' }])
  meanwhile()
  await change({ children: outerRow(<SettingsRow id="a.row.late" />) })
  expect([...document.querySelectorAll<HTMLElement>('.set-row-flash')].map((row) => row.dataset.settingId)).toEqual(
    landedOn ? [landedOn] : [],
  )
})
