// Words must reach the person for whom they were typed, whatever happens to the page meanwhile.
import { screen } from '@testing-library/react'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { playDomains } from '../../app/test-domains.tsx'
import { restoreLastSubmits, writeDraft } from '../../domains/drafts/index.ts'
import { messagesAt, ownMessageAt } from '../../ground/chat/test-messages.ts'
import { createStore, type Store, useStore } from '../../ground/state/store.ts'
import { guardPresses, LEADS_AWAY } from '../../ground/ui/controls/index.ts'
import {
  handOnFocus,
  happensByItself,
  Modal,
  noteMissedClick,
  notePlaceToCome,
  noteReplacedPlace,
  setHistoryNavigator,
} from '../../ground/ui/overlay/index.ts'
import { drawPage } from '../../ground/ui/overlay/test-page.tsx'
import { TestThread, type TestThreadState } from './test-thread.tsx'

beforeAll(() => {
  guardPresses()
  handOnFocus()
})

type Name = 'Ada' | 'Cy'
const sent = vi.fn()
beforeEach(() => {
  sent.mockClear()
  for (const name of ['Ada', 'Cy']) writeDraft(name, '', false)
})

const threadWith = (name: Name) =>
  createStore<TestThreadState>({ messages: messagesAt([1]), draftKey: name, onSend: (body) => sent(name, body) })
const THREADS = { Ada: threadWith('Ada'), Cy: threadWith('Cy') }

const isRinging = createStore(false)

/** As beside a call: whoever is in it decides whose thread is shown. */
function Panel({ partner }: { partner: Store<Name | null> }) {
  const name = useStore(partner)
  return (
    <>
      <button type="button" onClick={() => sent('pressed')}>
        Leave
      </button>
      {name && (
        <TestThread
          key={name}
          state={THREADS[name]}
          composer={{ placeholder: `Message ${name}`, autoFocus: true, onTyping() {} }}
        />
      )}
      {useStore(isRinging) && <Modal blocksBack ariaLabel="Call from Dot" onClose={() => {}} />}
    </>
  )
}

async function open() {
  const partner = createStore<Name | null>('Ada')
  const { wrapper: Domains, hear } = playDomains()
  await drawPage(
    <Domains>
      <Panel partner={partner} />
    </Domains>,
  )
  return { partner, hear }
}
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const composer = (name: Name) => screen.findByRole('textbox', { name: `Message ${name}` })

test('the rest of a sentence goes to nobody else, until a click or Tab', async () => {
  const { partner } = await open()
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Between us:')
  partner.set('Cy')
  const cys = await composer('Cy')
  await userEvent.keyboard(' Cy')
  await pause(900)
  await userEvent.keyboard(' goes{Enter}')
  await pause(200)
  cys.focus() // as when its messages arrive late
  await userEvent.keyboard(' today{Enter}')
  expect([sent.mock.calls, cys.textContent, document.activeElement]).toEqual([[], '', document.body])

  await userEvent.click(cys)
  await userEvent.keyboard('Hi{Enter}')
  partner.set('Ada')
  await expect.poll(async () => (await composer('Ada')).textContent).toBe('Between us:')
  expect(sent.mock.calls).toEqual([['Cy', 'Hi']])
})

test('a ring that comes and goes in the middle of a sentence leads its rest to nobody else', async () => {
  const { partner } = await open()
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Between us:')
  isRinging.set(true)
  await screen.findByRole('dialog')
  await userEvent.keyboard(' Cyy{Backspace}')
  partner.set('Cy')
  const cys = await composer('Cy')
  isRinging.set(false)
  await expect.poll(() => screen.queryByRole('dialog')).toBeNull()
  await userEvent.keyboard(' goes{Enter}')
  expect([sent.mock.calls, cys.textContent]).toEqual([[], ''])
})

const clickField = async () => userEvent.click(await composer('Ada'))

/** As on a row of the list beside it, which the dialog leaves in sight. */
function clickBehindDialog() {
  const page = document.createElement('div')
  page.innerHTML = '<nav><li>Cy</li></nav><div class="modal-backdrop"></div>'
  for (const part of page.children) part.setAttribute('style', 'position: fixed; inset: 0')
  document.body.append(page)
  page.lastElementChild?.dispatchEvent(new PointerEvent('pointerdown', { clientX: 9, clientY: 9, bubbles: true }))
  page.remove()
}

/** As on the lock, which leads to the secret chat. */
function clickWayElsewhere() {
  const button = document.createElement('button')
  for (const name of Object.keys(LEADS_AWAY)) button.setAttribute(name, '')
  document.querySelector('[data-conversation]')?.append(button)
  noteMissedClick(button)
  button.remove()
}

/** As another toast comes. */
function clickMovingToast() {
  const toasts = document.createElement('div')
  toasts.innerHTML = '<div class="toast"><button class="notice">Cy: Hi</button></div>'
  document.body.append(toasts)
  toasts.querySelector('button')?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  toasts.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }))
  toasts.remove()
}

test.each([
  ['a refused click', () => noteMissedClick()],
  ['a click on a toast that moves between press and release', clickMovingToast, clickField],
  [
    'a refused click on a conversation, and one into the field',
    () => noteMissedClick(document.createElement('nav')),
    clickField,
  ],
  ['a refused click on its own way to another', clickWayElsewhere, clickField],
  ['asking for a new group', notePlaceToCome],
  ['a click on a conversation behind a dialog', clickBehindDialog],
])('what is typed after %s isn’t for the conversation that is still open', async (_, act, next = async () => {}) => {
  await open()
  await clickField()
  act()
  await next()
  await userEvent.keyboard('Hi Cy{Enter}')
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Hi{Enter}')
  expect(sent.mock.calls).toEqual([['Ada', 'Hi']])
})

test('a composer that takes the focus by itself is no deed of the person', async () => {
  await open()
  await userEvent.click(screen.getByRole('button', { name: 'Leave' }))
  await pause(200)
  ;(await composer('Ada')).focus()
  expect(happensByItself()).toBe(true)
})

test('what is typed after a dialog isn’t for the conversation that has replaced a lost one behind it', async () => {
  const { partner } = await open()
  isRinging.set(true)
  const dialog = await screen.findByRole('dialog')
  dialog.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  noteReplacedPlace()
  partner.set('Cy')
  const cys = await composer('Cy')
  await userEvent.keyboard('{Escape}')
  isRinging.set(false)
  await expect.poll(() => screen.queryByRole('dialog')).toBeNull()
  cys.focus()
  await userEvent.keyboard('Hi Ada{Enter}')
  await userEvent.click(cys)
  await userEvent.keyboard('Hi{Enter}')
  expect(sent.mock.calls).toEqual([['Cy', 'Hi']])
})

/** The newest message is still on its way. Returns what lets it arrive. */
async function pressUpAtOnce() {
  const { messages } = THREADS.Ada.get()
  onTestFinished(() => THREADS.Ada.update((state) => ({ ...state, messages, copyMessages: [] })))
  THREADS.Ada.update((state) => ({ ...state, copyMessages: [ownMessageAt(2)] }))
  await open()
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('{ArrowUp}')
  return () =>
    THREADS.Ada.update((state) => ({
      ...state,
      messages: [...messages, ownMessageAt(2, { body: 'at 9' })],
      copyMessages: [],
    }))
}
const editBox = () => screen.queryByRole('textbox', { name: 'Edit your message' })

test.each([
  ['6', 'at 9'],
  ['{Backspace}', 'at 9'],
  ['', 'at 930'],
])(
  'Up opens a message once it has arrived; of what was begun with "%s" by then, nothing is taken',
  async (begun, text) => {
    const arrive = await pressUpAtOnce()
    if (begun) await userEvent.keyboard(begun)
    arrive()
    if (!begun) await expect.poll(editBox).not.toBeNull()
    await userEvent.keyboard('30')
    await expect.poll(editBox, { timeout: 3000 }).not.toBeNull()
    await expect.poll(() => document.activeElement).toBe(editBox())
    expect([editBox()?.textContent, (await composer('Ada')).textContent]).toEqual([text, ''])
  },
)

test.each([
  ['a click', async () => userEvent.click(await composer('Ada'))],
  ['Escape', () => userEvent.keyboard('{Escape}')],
])('whoever goes on in the composer after Up and %s isn’t interrupted as the message arrives', async (_, goOn) => {
  const arrive = await pressUpAtOnce()
  await goOn()
  await userEvent.keyboard('Or')
  arrive()
  await userEvent.keyboard(' ten?{Enter}')
  expect([sent.mock.calls, editBox()]).toEqual([[['Ada', 'Or ten?']], null])
})

test('whoever leaves it at a refused click writes on in the open conversation', async () => {
  await open()
  await userEvent.click(await composer('Ada'))
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  noteMissedClick()
  vi.advanceTimersByTime(10_000)
  vi.useRealTimers()
  await userEvent.keyboard('Hi{Enter}')
  expect(sent.mock.calls).toEqual([['Ada', 'Hi']])
})

test('whoever believes that they have opened another conversation presses no button of this one', async () => {
  await open()
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Hi')
  noteMissedClick(document.createElement('nav'))
  const send = screen.getByRole('button', { name: 'Send' })
  await userEvent.click(send)
  expect(sent).not.toHaveBeenCalled()
  await userEvent.click(send)
  expect(sent.mock.calls).toEqual([['Ada', 'Hi']])
})

test('after a dialog, a sentence goes on where it stopped', async () => {
  await open()
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Between')
  isRinging.set(true)
  await screen.findByRole('dialog')
  getSelection()?.removeAllRanges() // as a field in it would
  isRinging.set(false)
  await expect.poll(() => screen.queryByRole('dialog')).toBeNull()
  await userEvent.keyboard(' us')
  expect((await composer('Ada')).textContent).toBe('Between us')
})

test('whoever goes back to another conversation writes in that one at once', async () => {
  const { partner } = await open()
  const back = () => {
    partner.set('Cy')
    return true
  }
  onTestFinished(setHistoryNavigator({ back, peekLabel: () => 'Cy' }))
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Hm')
  for (const type of ['pointerdown', 'mousedown', 'mouseup']) {
    screen.getByRole('log').dispatchEvent(new PointerEvent(type, { button: 3, bubbles: true, cancelable: true }))
  }
  await composer('Cy')
  await userEvent.keyboard('Hi{Enter}')
  expect(sent.mock.calls).toEqual([['Cy', 'Hi']])
})

test.each([
  [0, []],
  [1700, [['Cy', 'Hi']]],
])('a composer that stood empty for long holds nobody back who begins %i ms after it went', async (ms, heard) => {
  const { partner } = await open()
  await userEvent.click(await composer('Ada'))
  const now = performance.now.bind(performance)
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 60_000)
  onTestFinished(() => clock.mockRestore())
  partner.set('Cy')
  await composer('Cy')
  await pause(ms)
  await userEvent.keyboard('Hi{Enter}')
  expect(sent.mock.calls).toEqual(heard)
})

test('it goes on where its conversation comes back, with the blank that came first', async () => {
  const { partner } = await open()
  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Between')
  partner.set(null)
  await expect.poll(() => screen.queryByRole('textbox')).toBeNull()
  await userEvent.keyboard('x')
  partner.set('Ada')
  await composer('Ada')
  await userEvent.keyboard(' us{Enter}')
  expect(sent.mock.calls).toEqual([['Ada', 'Between us']])
})

test('refused edits come back one by one, and leave the focus to whoever is writing', async () => {
  THREADS.Ada.update((state) => ({ ...state, messages: [2, 3].map((ts) => ownMessageAt(ts)) }))
  const edits = ['m2', 'm3'].map((messageId) => ({ type: 'dm-edit', messageId, newBody: `new ${messageId}` }) as const)
  restoreLastSubmits(edits.map((msg) => ({ msg, queuedAt: 0 })))
  const { hear } = await open()
  const boxes = () => screen.queryAllByRole('textbox', { name: 'Edit your message' }).map((box) => box.textContent)

  await userEvent.click(await composer('Ada'))
  await userEvent.keyboard('Between')
  for (const { messageId } of edits) hear({ type: 'message-edit-rejected', ref: 'dm:ada', messageId, reason: 'stale' })
  await expect.poll(boxes).toEqual(['new m2'])
  await userEvent.keyboard(' us{Enter}')
  expect(sent.mock.calls).toEqual([['Ada', 'Between us']])

  screen.getByRole('textbox', { name: 'Edit your message' }).focus()
  await userEvent.keyboard('{Escape}')
  await expect.poll(boxes).toEqual(['new m3'])
  expect(document.activeElement).toBe(await composer('Ada'))
})
