import { screen } from '@testing-library/react'
import { type ReactNode, useState } from 'react'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { createStore, useStore } from '../../state/store.ts'
import { guardPresses, UNREAD_MS } from '../controls/index.ts'
import { ConfirmProvider, useConfirm } from '../feedback/index.ts'
import { FocusKeeper, handOnFocus, Modal } from './index.ts'
import { drawPage, focusedName, press } from './test-page.tsx'

beforeAll(() => {
  guardPresses()
  handOnFocus()
  new MutationObserver(keepSaid).observe(document.querySelector('.sr[aria-live]') as Element, { childList: true })
})
beforeEach(async () => {
  await userEvent.click(document.body) // ends what the test before left unfinished
  await settled() // its result may yet be said
  said.splice(0)
})

let end = (_name: string) => {}
let close = () => {}

/** `outcome` is what the page itself says once a row has gone. */
function Requests({ outcome }: { outcome?: string }) {
  const [names, setNames] = useState(['Ada', 'Bea', 'Cy'])
  const [isOpen, setOpen] = useState(true)
  const confirm = useConfirm()
  end = (name) => setNames((all) => all.filter((other) => other !== name))
  close = () => setOpen(false)
  const block = async (name: string) => (await confirm({ title: `Block ${name}?` })) && end(name)
  const rows = names.map((name) => (
    <li key={name}>
      <button type="button" onClick={() => end(name)}>
        Accept {name}
      </button>
      <button type="button" onClick={() => block(name)}>
        Block {name}
      </button>
    </li>
  ))
  return (
    <section>
      <h2>Requests</h2>
      {isOpen && rows.length > 0 && <ul>{rows}</ul>}
      <p role="status">{names.length < 3 && outcome}</p>
    </section>
  )
}

function Code() {
  const [isShown, setShown] = useState(false)
  return isShown ? (
    <b>1234</b>
  ) : (
    <button type="button" onClick={() => setShown(true)}>
      Show
    </button>
  )
}

const draw = (page: ReactNode) => drawPage(<ConfirmProvider>{page}</ConfirmProvider>)
/** All that was said, since each text is soon taken away. */
const said: string[] = []
const keepSaid = (records: MutationRecord[]) => {
  for (const { addedNodes } of records) for (const { textContent } of addedNodes) said.push(textContent ?? '')
}
const settled = () => new Promise((resolve) => setTimeout(resolve, 300))

const pressKey = async (name: string, key = '{Enter}') => {
  screen.getByText(name).focus()
  await userEvent.keyboard(key)
}
const read = () => new Promise((resolve) => setTimeout(resolve, UNREAD_MS))

test('a key hands the focus on to the next row, the last to the heading, and the result is said', async () => {
  await draw(<Requests />)
  await press('Block Bea')
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.poll(focusedName).toBe('Block Cy')
  await expect.poll(() => said).toEqual(['Block Bea: done'])
  await pressKey('Accept Cy')
  await expect.poll(focusedName).toBe('Accept Ada')
  await read()
  await userEvent.keyboard(' ')
  await expect.poll(focusedName).toBe('Requests')
  await expect.poll(() => said).toEqual(['Block Bea: done', 'Accept Cy: done', 'Accept Ada: done'])
})

test('the next row takes no key that was meant for the one before', async () => {
  await draw(<Requests />)
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now()) // a test’s keys may take longer than a hand’s
  onTestFinished(() => clock.mockRestore())
  await pressKey('Accept Ada')
  await expect.poll(focusedName).toBe('Accept Bea')
  await userEvent.keyboard('{Enter} ')
  expect(focusedName()).toBe('Accept Bea')
  clock.mockRestore()
  await read()
  await userEvent.keyboard('{Enter}')
  await expect.poll(focusedName).toBe('Accept Cy')
})

const isRinging = createStore(false)

const Ringing = ({ onDelete }: { onDelete(): void }) => (
  <>
    <button type="button" onClick={onDelete}>
      Delete
    </button>
    {useStore(isRinging) && <Modal ariaLabel="Ring" onClose={() => {}} />}
  </>
)

test('what lay behind a dialog that closes by itself takes no key that was meant for the dialog', async () => {
  const onDelete = vi.fn()
  await draw(<Ringing onDelete={onDelete} />)
  screen.getByText('Delete').focus()
  isRinging.set(true)
  await expect.poll(focusedName).toBe('Ring')
  await settled()
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  onTestFinished(() => clock.mockRestore())
  isRinging.set(false)
  await expect.poll(focusedName).toBe('Delete')
  await userEvent.keyboard('{Enter} ')
  expect(onDelete).not.toHaveBeenCalled()
  clock.mockRestore()
  await read()
  await userEvent.keyboard('{Enter}')
  expect(onDelete).toHaveBeenCalledOnce()
})

test('after a click, or when someone else ends a row, only the heading gets the focus, and nothing is said', async () => {
  await draw(<Requests />)
  await press('Accept Ada')
  await expect.poll(focusedName).toBe('Requests')
  screen.getByText('Accept Bea').focus()
  end('Bea')
  await expect.poll(focusedName).toBe('Requests')
  await read()
  await userEvent.keyboard('{Enter} ')
  screen.getByText('Accept Cy')
  expect(said).toEqual([])
})

test('a list that was scrolled away from the row stays where it is', async () => {
  await draw(
    <div data-testid="list" style={{ height: 60, overflow: 'auto', overflowAnchor: 'none' }}>
      <Requests />
      <div style={{ height: 900 }} />
    </div>,
  )
  screen.getByText('Accept Ada').focus()
  const list = screen.getByTestId('list')
  list.scrollTop = 500
  await settled()
  end('Ada')
  await settled()
  expect([list.scrollTop, document.activeElement]).toEqual([500, document.body])
})

const members = createStore(['Bea', 'Cleo'])

const Hours = () => (
  <table aria-label="Hours">
    <tbody>
      {useStore(members).map((name) => (
        <tr key={name}>
          <td>
            <input aria-label={name} />
          </td>
        </tr>
      ))}
    </tbody>
  </table>
)

test('hours typed for someone who leaves are nobody else’s', async () => {
  await draw(<Hours />)
  await userEvent.click(screen.getByLabelText('Bea'))
  await userEvent.keyboard('2')
  members.set(['Cleo'])
  await expect.poll(() => screen.queryByLabelText('Bea')).toBeNull()
  await userEvent.keyboard('4{Enter}')
  expect(screen.getByLabelText<HTMLInputElement>('Cleo').value).toBe('')
})

test('what the page says itself isn’t said twice', async () => {
  await draw(<Requests outcome="Bea is a friend now." />)
  await pressKey('Accept Bea')
  await expect.poll(focusedName).toBe('Accept Cy')
  await settled()
  expect(said).toEqual([])
})

test('a focus that was left on purpose isn’t fetched back, nor one whose whole list was closed', async () => {
  await draw(<Requests />)
  screen.getByText('Accept Bea').focus()
  close()
  await settled()
  expect(document.activeElement).toBe(document.body)

  await draw(<Requests />)
  screen.getByText('Accept Bea').focus()
  ;(document.activeElement as HTMLElement).blur()
  end('Bea')
  await settled()
  expect(document.activeElement).toBe(document.body)
})

test('a button that vanishes outside any list leaves the focus to the heading, where that was asked for', async () => {
  await draw(
    <section>
      <h2>Code</h2>
      <FocusKeeper>
        <Code />
      </FocusKeeper>
    </section>,
  )
  await press('Show')
  await expect.poll(focusedName).toBe('Code')
})
