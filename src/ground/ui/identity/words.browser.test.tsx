import '../../design/index.css'
import { render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { isolate } from '../../../../shared/bidi.ts'
import { CutLine, FileName, Handle } from './index.ts'

const WIDTH = 160
const HEBREW = 'הדוח הגיע הבוקר וכל הברגים תקינים, נתראה ביום חמישי'

/** Draws the line in a narrow box; returns where the first occurrence of `part` stands, from the box's left edge. */
function placeOf(part: string, line: ReactNode) {
  render(<p style={{ display: 'grid', width: WIDTH }}>{line}</p>)
  const box = screen.getByRole('paragraph')
  const texts = document.createNodeIterator(box, NodeFilter.SHOW_TEXT)
  let node = texts.nextNode()
  while (node && !node.textContent?.includes(part)) node = texts.nextNode()
  if (!node?.textContent) throw new Error(`"${part}" isn't drawn`)

  const range = new Range()
  range.setStart(node, node.textContent.indexOf(part))
  range.setEnd(node, range.startOffset + part.length)
  const { left, right } = range.getBoundingClientRect()
  const edge = box.getBoundingClientRect().left
  return { left: Math.round(left - edge), right: Math.round(right - edge) }
}

test.each([
  ['the beginning of right-to-left words', 'הדוח', { line: <CutLine text={HEBREW} /> }],
  ['their beginning after a prefix', 'הדוח', { line: <CutLine text={`You: ${isolate(HEBREW)}`} /> }],
  ['the number after a long name', '4821', { line: <Handle handle={`${'W'.repeat(32)}#4821`} /> }],
  ['the number after a right-to-left name', '4821', { line: <Handle handle={`${HEBREW}#4821`} /> }],
  ['the extension of a long name', '.exe', { line: <FileName name={`bill.pdf ${'_'.repeat(80)}.exe`} /> }],
  ['the extension of a right-to-left name', '.exe', { line: <FileName name={`${HEBREW}.exe`} /> }],
])('a cut line still shows %s', (_, part, { line }) => {
  const { left, right } = placeOf(part, line)
  expect(left).toBeGreaterThanOrEqual(0)
  expect(right).toBeLessThanOrEqual(WIDTH)
})

test.each([{ line: <CutLine text="שלום" /> }, { line: <FileName name="שלום.pdf" /> }])(
  'a short right-to-left line stands at the left like its neighbours',
  ({ line }) => {
    expect(placeOf('שלום', line).left).toBe(0)
  },
)

test('blanks of any kind cannot push an extension away', () => {
  const blanks = ' \u2800\u3164\u115f\uffa0'.repeat(20)
  const { container } = render(<FileName name={`bill${blanks}of May.pdf${blanks}.exe`} />)
  expect(container.textContent).toBe('bill of May.pdf .exe')
})

test('a file’s name is copied as one line', () => {
  const { container } = render(<FileName name="bill.pdf" />)
  container.style.userSelect = 'text'
  getSelection()?.selectAllChildren(container)
  expect(String(getSelection())).toBe('bill.pdf')
})
