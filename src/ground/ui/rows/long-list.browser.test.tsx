import '../../design/index.css'
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { LongList } from './index.ts'

const names = (kind: string) => Array.from({ length: 1000 }, (_, at) => `${kind} ${at}`)
const drawn = () => screen.getAllByRole('button').map(({ textContent }) => textContent)
const row = (name: string) => screen.getByRole('button', { name })

test('two lists of 1,000 in one pane draw the rows in view, wherever they stand, and the one with the focus', async () => {
  const list = (kind: string) => (
    <LongList label={kind} rows={names(kind)} keyOf={String}>
      {(name) => (
        <button type="button" style={{ display: 'block', height: name.endsWith('7') ? 70 : 30 }}>
          {name}
        </button>
      )}
    </LongList>
  )
  render(
    <section aria-label="Pane" style={{ height: 300, overflowY: 'auto' }}>
      <div style={{ height: 900 }} />
      {list('Text')}
      <h3>Voice</h3>
      {list('Voice')}
    </section>,
  )
  const pane = screen.getByRole('region')
  const isInView = (element: HTMLElement) => {
    const [{ top, bottom }, box] = [element.getBoundingClientRect(), pane.getBoundingClientRect()]
    return top >= box.top && bottom <= box.bottom
  }
  pane.scrollTo({ top: 900 })
  await expect.poll(() => isInView(row('Text 3'))).toBe(true)
  row('Text 3').focus()

  screen.getByRole('heading').scrollIntoView({ block: 'center' })
  await expect.poll(() => [isInView(row('Text 999')), isInView(row('Voice 0'))]).toEqual([true, true])
  expect(document.activeElement).toBe(row('Text 3'))
  expect(drawn().length).toBeLessThan(60)

  const isLastInView = () => {
    pane.scrollTo({ top: 1e9 }) // again, as rows that come into view turn out to be higher
    return isInView(row('Voice 999'))
  }
  await expect.poll(isLastInView).toBe(true)
  const last = row('Voice 999').parentElement
  expect([last?.ariaPosInSet, last?.ariaSetSize]).toEqual(['1000', '1000'])
})

test('a list of 1,000 that scrolls by itself takes no more room than it has', async () => {
  render(
    <section style={{ height: 300, display: 'flex', flexDirection: 'column' }}>
      <style>{'.scrolls { overflow-y: auto }'}</style>
      <LongList className="scrolls" rows={names('Friend')} keyOf={String}>
        {(name) => <button type="button">{name}</button>}
      </LongList>
    </section>,
  )
  const list = screen.getByRole('list')
  expect(list.clientHeight).toBe(300)
  expect(drawn().length).toBeLessThan(60)
  const belowTheEnd = () => {
    list.scrollTo({ top: 1e9 })
    return row('Friend 999').getBoundingClientRect().bottom - list.getBoundingClientRect().bottom
  }
  await expect.poll(belowTheEnd).toBeLessThanOrEqual(0)
})
