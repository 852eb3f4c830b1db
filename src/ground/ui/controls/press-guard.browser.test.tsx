import { useState } from 'react'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createStore, useStore } from '../../state/store.ts'
import { DialogButton, drawPage, expectOpen, focusedName } from '../overlay/test-page.tsx'
import { guardPresses } from './press-guard.ts'
import { REPEATABLE } from './repeatable.ts'

beforeAll(() => guardPresses())

const did: string[] = []
beforeEach(() => {
  did.splice(0)
  // Without a press elsewhere, a quick test's first press would be the second one of the test before.
  for (const type of ['pointermove', 'pointerdown', 'mousedown'])
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: -100 }))
})

const button = (name: string) => page.getByRole('button', { name })

/** Each answer brings the next question's button to the same place, with the focus. */
function Questions({ repeatableFrom = Number.POSITIVE_INFINITY }) {
  const [at, setAt] = useState(1)
  const answer = () => {
    did.push(`answer ${at}`)
    setAt(at + 1)
  }
  return (
    <button
      key={at}
      type="button"
      // biome-ignore lint/a11y/noAutofocus: as where the focus is handed on
      autoFocus
      {...(at >= repeatableFrom && REPEATABLE)}
      onPointerDown={() => did.push('press')}
      onClick={answer}
    >
      Question {at}
    </button>
  )
}

test('a double click or a held Enter answers one question, and the next press another', async () => {
  await drawPage(<Questions />)
  await button('Question 1').dblClick()
  expect(did.splice(0)).toEqual(['press', 'answer 1'])
  await userEvent.keyboard('{Enter>3/}')
  expect(did).toEqual(['answer 2'])
  await button('Question 3').click()
  expect(did).toContain('answer 3')
})

test('a control that wants them gets quick clicks and a held key, unless they began elsewhere', async () => {
  await drawPage(<Questions repeatableFrom={2} />)
  await button('Question 1').dblClick()
  expect(did.splice(0)).toEqual(['press', 'answer 1'])
  await userEvent.keyboard('{Enter>2/}')
  expect(did.splice(0)).toEqual(['answer 2', 'answer 3'])
  await button('Question 4').dblClick()
  expect(did).toContain('answer 5')
})

const tap = (name: string, clickCount = 1) => {
  const target = button(name).element()
  const { x, y } = target.getBoundingClientRect()
  const at = { bubbles: true, cancelable: true, clientX: x + 5, clientY: y + 5, detail: clickCount }
  for (const type of ['mousedown', 'mouseup', 'click']) target.dispatchEvent(new MouseEvent(type, at))
}

test('two quick taps on neighbours press both', async () => {
  const names = ['Mute', 'Leave']
  await drawPage(
    names.map((name) => (
      <button key={name} type="button" onClick={() => did.push(name)}>
        {name}
      </button>
    )),
  )
  tap('Mute', 1)
  tap('Leave', 2)
  expect(did).toEqual(names)
})

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** What wasn't painted in its old place hasn't moved, for the browser. */
async function painted(ms: number) {
  await pause(ms)
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame)
}

const online = createStore(['Ada', 'Bea'])
const Friends = () =>
  useStore(online).map((name) => (
    <li key={name}>
      <button type="button" onClick={() => did.push(name)}>
        Call {name}
      </button>
    </li>
  ))

/** Rests the pointer on "Call Ada" until she goes, and returns as soon as "Call Bea" lies there. */
async function loseAda(doFirst: () => unknown = () => {}, restMs = 200) {
  online.set(['Ada', 'Bea'])
  await drawPage(<Friends />)
  await button('Call Bea').hover()
  await button('Call Ada').hover()
  await pause(restMs)
  await doFirst()
  const hasSlid = new Promise((resolve) => addEventListener('pointerover', resolve, { once: true }))
  online.set(['Bea'])
  await hasSlid
}

test.each([0, 200])(
  'what slides by itself under a pointer that rests for %i ms takes no click until it can be seen',
  async (restMs) => {
    await loseAda(undefined, restMs)
    tap('Call Bea')
    tap('Call Bea', 2)
    expect(did).toEqual([])
    await pause(1200)
    tap('Call Bea')
    expect(did).toEqual(['Bea'])
  },
)

test.each([
  ['a key', new KeyboardEvent('keydown')],
  ['the wheel', new WheelEvent('wheel')],
])('what %s has brought under the pointer can be clicked at once', async (_, deed) => {
  await loseAda(() => window.dispatchEvent(deed))
  tap('Call Bea')
  expect(did).toEqual(['Bea'])
})

test.each([
  ['the wheel has come to rest', new WheelEvent('wheel'), 450],
  ['the row before was pressed', new PointerEvent('pointerup'), 0],
])('what slides by itself once %s takes no click', async (_, deed, ms) => {
  await loseAda(() => {
    window.dispatchEvent(deed)
    return pause(ms)
  })
  tap('Call Bea')
  expect(did).toEqual([])
})

test.each([
  { hand: 'mouse', change: 'a row goes', after: ['Bea', 'Cy'], hit: 'Cy' },
  { hand: 'touch', change: 'a row goes', after: ['Bea', 'Cy'], hit: 'Cy' },
  { hand: 'touch', change: 'a row jumps to the top', after: ['Cy', 'Ada', 'Bea'], hit: 'Ada' },
])('$hand: what has come to where the hand was aiming at, as $change, takes no click', async ({ hand, after, hit }) => {
  online.set(['Ada', 'Bea', 'Cy'])
  await drawPage(<Friends />)
  await painted(100)
  const place = button('Call Bea').element().getBoundingClientRect()
  for (let moves = hand === 'mouse' ? 5 : 0; moves > 0; moves--) {
    window.dispatchEvent(new PointerEvent('pointermove', { clientX: 300 + moves }))
    await pause(20)
  }
  online.set(after)
  await painted(50)
  const control = button(`Call ${hit}`).element()
  expect(control.getBoundingClientRect().y).toBe(place.y)
  const press = () => {
    control.dispatchEvent(new PointerEvent('pointerdown', { pointerType: hand, bubbles: true }))
    tap(`Call ${hit}`)
  }
  press()
  expect(did).toEqual([])
  await pause(1200)
  press()
  expect(did).toEqual([hit])
})

test('a double click acts on no row that has come there meanwhile, before it or between its presses', async () => {
  online.set(['Ada', 'Bea', 'Cy'])
  await drawPage(<Friends />)
  await painted(0)
  const rowOf = (name: string) => button(`Call ${name}`).element().closest('li')
  const note = ({ target }: Event) => did.push((target as Element).textContent ?? '')
  addEventListener('dblclick', note)
  onTestFinished(() => removeEventListener('dblclick', note))
  const press = (type: string, name: string, detail: number) =>
    rowOf(name)?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }))
  function doubleClick(first: string, second = first) {
    press('mousedown', first, 1)
    press('mousedown', second, 2)
    press('dblclick', second, 2)
  }

  doubleClick('Bea', 'Cy')
  doubleClick('Bea')
  expect(did.splice(0)).toEqual(['Call Bea'])
  for (let x = 300; x < 305; x++) {
    window.dispatchEvent(new PointerEvent('pointermove', { clientX: x }))
    await pause(20)
  }
  online.set(['Bea', 'Cy'])
  await painted(50)
  doubleClick('Cy')
  expect(did).toEqual([])
})

test('a finger that came down too soon presses nothing as it lifts, and opens no other row’s menu', async () => {
  online.set(['Ada', 'Bea', 'Cy'])
  await drawPage(<Friends />)
  const touch = () =>
    button('Call Cy')
      .element()
      .dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'touch', bubbles: true }))
  const opensMenu = () => {
    const asked = new PointerEvent('contextmenu', { bubbles: true, cancelable: true, button: 0 })
    return button('Call Cy').element().dispatchEvent(asked)
  }
  await painted(100)
  online.set(['Bea', 'Cy'])
  await painted(100)
  touch()
  await pause(700)
  expect(opensMenu()).toBe(false)
  tap('Call Cy')
  expect(did).toEqual([])

  await pause(600) // or it would be the second press of a double tap
  touch()
  expect(opensMenu()).toBe(true)
  tap('Call Cy')
  expect(did).toEqual(['Cy'])
})

test('a slow second press opens no other conversation that the first has brought there', async () => {
  online.set(['Ada', 'Bea'])
  await drawPage(
    <nav>
      <Friends />
    </nav>,
  )
  tap('Call Ada')
  online.set(['Bea'])
  await pause(700)
  tap('Call Bea')
  expect(did).toEqual(['Ada'])
  await pause(1600)
  tap('Call Bea')
  expect(did).toEqual(['Ada', 'Bea'])
})

function RowWithTools() {
  const [hovered, setHovered] = useState(false)
  return (
    <li onPointerEnter={() => setTimeout(setHovered, 20, true)} style={{ position: 'relative' }}>
      <button type="button">Ada</button>
      {hovered && (
        <button type="button" style={{ position: 'absolute', inset: 0 }} onClick={() => did.push('closed')}>
          Close
        </button>
      )}
    </li>
  )
}

test('what a row shows on hover can be clicked at once', async () => {
  await drawPage(<RowWithTools />)
  await button('Ada').hover({ force: true })
  await expect.element(button('Close')).toBeVisible()
  tap('Close')
  expect(did).toEqual(['closed'])
})

test('quick clicks on one control all count, also on its label', async () => {
  await drawPage(
    <label>
      Wanted
      <input type="checkbox" onChange={() => did.push('toggled')} />
    </label>,
  )
  await userEvent.tripleClick(page.getByText('Wanted'))
  expect(did).toHaveLength(3)
})

test('a held Enter sends a form once', async () => {
  await drawPage(
    <form
      onSubmit={(event) => {
        event.preventDefault()
        did.push('sent')
      }}
    >
      <input aria-label="Name" />
    </form>,
  )
  await page.getByLabelText('Name').click()
  await userEvent.keyboard('{Enter>3/}')
  expect(did).toEqual(['sent'])
})

test('a dialog opened by a double click stays open, and keeps the focus', async () => {
  await drawPage(
    <div style={{ padding: 100 }}>
      <DialogButton name="Picture" />
    </div>,
  )
  await button('Open Picture').dblClick()
  await expectOpen('Picture')
  expect(focusedName()).toBe('Picture')
})
