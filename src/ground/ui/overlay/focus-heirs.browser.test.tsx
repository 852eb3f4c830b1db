import { type ReactNode, useState } from 'react'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ConfirmProvider, useConfirm } from '../feedback/index.ts'
import { FocusKeeper, handOnFocus } from './index.ts'
import { drawPage, focusedName, press } from './test-page.tsx'

beforeAll(() => {
  handOnFocus()
  new MutationObserver(keepSaid).observe(document.querySelector('.sr[aria-live]') as Element, { childList: true })
})
beforeEach(() => void said.splice(0))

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

test('a row that goes hands the focus to the next one, the last to the heading, and the result is said', async () => {
  await draw(<Requests />)
  await press('Block Bea')
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.poll(focusedName).toBe('Block Cy')
  await expect.poll(() => said).toEqual(['Block Bea: done'])
  await press('Accept Cy')
  await expect.poll(focusedName).toBe('Accept Ada')
  await press('Accept Ada')
  await expect.poll(focusedName).toBe('Requests')
  await expect.poll(() => said).toEqual(['Block Bea: done', 'Accept Cy: done', 'Accept Ada: done'])
})

test('what the page says itself isn’t said twice, and what someone else did not at all', async () => {
  await draw(<Requests outcome="Bea is a friend now." />)
  await press('Accept Bea')
  await expect.poll(focusedName).toBe('Accept Cy')
  end('Cy')
  await expect.poll(focusedName).toBe('Accept Ada')
  await settled()
  expect(said).toEqual([])
})

test('a focus that was left on purpose isn’t fetched back, nor one whose whole list was closed', async () => {
  await draw(<Requests />)
  await press('Accept Ada')
  await expect.poll(focusedName).toBe('Accept Bea')
  close()
  await settled()
  expect(document.activeElement).toBe(document.body)

  await draw(<Requests />)
  await press('Accept Ada')
  await expect.poll(focusedName).toBe('Accept Bea')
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
