/*
 * Checks in a real browser how message bodies are drawn, laid out, revealed, pressed and copied.
 * Most tests draw a body through `draw`, or inside the providers they need, and then look at
 * elements, sizes or the selection. Long bodies are either prepared beforehand, so that they can
 * be examined at once, or waited for. Clipboard writes are caught by a spy.
 */
import '../../../ground/design/index.css'
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeAll, expect, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { prepareBody, threadCopyText } from '../../../domains/markup/index.ts'
import { ToastProvider } from '../../../ground/ui/feedback/index.ts'
import { ProfileViewerProvider } from '../../people/index.ts'
import { LinkMenuProvider } from './LinkMenuProvider.tsx'
import { MessageContent } from './MessageContent.tsx'

/** A parser that takes too long is given up, which a busy machine mustn’t reach. */
beforeAll(() => {
  // The real timer must be kept before the spy replaces it, or the mock would call itself without
  // end. Only delays above 1,000 ms are stretched: 2,000 becomes 40,000, while 100 stays 100.
  const later = setTimeout
  vi.spyOn(globalThis, 'setTimeout').mockImplementation((run, ms = 0) => later(run, ms > 1000 ? 20 * ms : ms))
})

const draw = (body: string) => render(<MessageContent body={body} />).container
/**
 * Lists all elements below the body in document order, so one string such as "p u strong" pins
 * down the whole structure, extra elements included.
 */
const tagsIn = (container: Element) =>
  [...container.querySelectorAll('.md-content *')].map(({ localName }) => localName)
const hiddenSpoiler = () => screen.getByRole('button', { name: 'Spoiler, click to reveal' })
/**
 * The real clipboard is never written to; the returned spy tells what would have been.
 */
const watchClipboard = () => vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()

// Each row holds a body, the tags expected from it, and its text. `textContent` has nothing for a
// `br` or between paragraphs, hence "ab" for two lines. Unsupported markup loses its element: a
// heading becomes a `p`, an image vanishes, and a `javascript:` link leaves just its words.
test.each([
  ['__a__ **b**', 'p u strong', 'a b'],
  ['##### a\n##### b', 'p p', 'ab'],
  ['|a|b|\n|-|-|\n|c|d|', 'p p', 'a bc d'],
  ['a[^b]\n\n[^b]: c', 'p ol li p', 'a[1]c'],
  ['[Ada]: ok', 'p', '[Ada]: ok'],
  ['a  \nb', 'p br', 'ab'],
  ['- [x] a\n- b', 'ul li p li p', 'ab'],
  ['a![b](https://b.example/b.png)', 'p', 'a'],
  ['[a](javascript:alert(1)) <vbscript:b>', 'p', 'a vbscript:b'],
  ['<img src=x onerror=alert(1)>\n\na <b>b</b>', 'p p', '<img src=x onerror=alert(1)>a <b>b</b>'],
  ['```nonesuch\n😀\n```', 'div pre code button', '😀\nCopy'],
  ['+ '.repeat(1000), 'p', '+ '.repeat(1000)],
])('only what a message may show is drawn: %#', (body, tags, text) => {
  const container = draw(body)
  expect(tagsIn(container).join(' ')).toBe(tags)
  expect(container.textContent).toBe(text)
})

test('each line reads in the direction of its own language', () => {
  const text = draw('ok\nنعم!\nok!').querySelector('p')?.firstChild
  const leftOf = (index: number) => {
    const range = document.createRange()
    if (text) range.setStart(text, index)
    if (text) range.setEnd(text, index + 1)
    return range.getBoundingClientRect().left
  }
  // In this text, 3 is the first Arabic letter and 6 the exclamation mark that ends its line,
  // which must stand to the left. In the last line, 8 is the "o" and 10 the mark, which must stand
  // to the right.
  expect(leftOf(6)).toBeLessThan(leftOf(3))
  expect(leftOf(10)).toBeGreaterThan(leftOf(8))
})

/**
 * Three lines per round, one of them empty: 4,200 lines in 7,000 characters.
 */
const LINES = 'a\n\nb\n'.repeat(1400)

// The last column gives the words that must be copied: the heavy text keeps its markup, the code
// loses its fences, and the paragraph loses only its asterisks.
test.each([
  ['a text too heavy to draw', `${'>'.repeat(26)}\n${LINES}c`, (body: string) => body],
  ['code', `\`\`\`\n${LINES}\`\`\``, () => LINES.trimEnd()],
  ['a paragraph', `**a** b\n${'c\n'.repeat(4200)}d **e**`, (body: string) => body.replaceAll('*', '')],
])('%s of many lines is laid out in parts and copied whole', async (_what, body, words) => {
  // Prepared first, the body is there on the first render, and the checks needn't wait.
  await prepareBody(body)
  const container = draw(body)
  expect(container.querySelectorAll('.md-stretch').length).toBeGreaterThan(20)
  container.style.userSelect = 'text'
  getSelection()?.selectAllChildren(container.querySelector('p, pre') ?? container)
  expect(String(getSelection()).trimEnd()).toBe(words(body))
})

test('a long text has its whole height before one reads up in it', async () => {
  const body = `**a**${'\nb c d'.repeat(1000)}`
  await prepareBody(body)
  const container = draw(body)
  // At this width each of the 1,000 lines breaks into three, so a height guessed for parts not yet
  // drawn would be far off.
  container.style.width = '1px' // every word wraps
  const height = container.offsetHeight
  container.scrollIntoView({ block: 'end' })
  // Gives the browser time to draw the parts scrolled into view; a wrong estimate would change the
  // height by then.
  await new Promise((drawn) => setTimeout(drawn, 100))
  expect(container.offsetHeight).toBe(height)
})

// The code is 700 lines of 12 characters with one keyword each, hence the 700 coloured tokens.
test('a long body is parsed and coloured by workers', async () => {
  const code = 'const a = 1\n'.repeat(700)
  const container = draw(`**Fish &amp; chips**\n\`\`\`js\n${code}\`\`\``)
  await waitFor(() => expect(container.querySelector('strong')?.textContent).toBe('Fish & chips'), { timeout: 30_000 })
  expect(container.querySelector('code')?.textContent).toBe(code)
  expect(container.querySelectorAll('.hljs-keyword')).toHaveLength(700)
})

/** Of the processor's time, which a busy machine doesn't stretch. */
async function layoutSeconds() {
  await cdp().send('Performance.enable', { timeDomain: 'threadTicks' })
  const { metrics } = await cdp().send('Performance.getMetrics')
  // If the metric is missing, NaN makes the comparison fail; a 0 would let the test pass without
  // measuring anything.
  return metrics.find(({ name }) => name === 'LayoutDuration')?.value ?? Number.NaN
}

// The first two bodies have exactly 50,000 characters, one letter and 49,999 more; the third has
// 55 times 901, which is 49,555.
test.each([
  ['accents', `a${'\u0301'.repeat(49_999)}`],
  ['letters that join', `a${'\u0628'.repeat(49_999)}`],
  ['letters between blanks that part no words', `${'W'.repeat(900)}\ufeff`.repeat(55)],
])('50,000 %s are laid out at once, and copied as they are', async (_name, body) => {
  await prepareBody(body)
  const before = await layoutSeconds()
  const container = draw(body)
  // Reading the height forces the layout to happen here, between the two measurements.
  expect(container.offsetHeight).toBeGreaterThan(0)
  expect((await layoutSeconds()) - before).toBeLessThan(3)
  container.style.userSelect = 'text'
  getSelection()?.selectAllChildren(container)
  expect(String(getSelection())).toBe(body)
})

// The blank between emoji doesn't count, so the first body has three. Nine fall back to ordinary
// emoji in a paragraph that isn't enlarged.
test('a few emoji alone are large, but not nine, and not in a message with mentions', () => {
  expect(draw('😀 😀😀').querySelectorAll('.jumbo-lg > .emoji-anim')).toHaveLength(3)
  expect(draw('😀'.repeat(9)).querySelectorAll('p:not(.md-jumbo) > .md-emoji')).toHaveLength(9)
  const { container } = render(<MessageContent body="😀" mentions={[{ userId: 'u', name: 'Ada' }]} />)
  expect(container.querySelector('.md-jumbo')).toBeNull()
})

test('a spoiler hides a mention until it is revealed, and an edit hides its new words', async () => {
  const openProfile = vi.fn()
  const mentions = [{ userId: 'u', name: 'Ada' }, { userId: 'u', name: 'Dice', kind: 'bot' } as const]
  const view = (body: string) => (
    <ProfileViewerProvider value={{ openProfile, openReport() {} }}>
      <MessageContent body={body} mentions={mentions} selfId="u" />
    </ProfileViewerProvider>
  )
  const { rerender } = render(view('||@Ada|| @Dice'))
  expect(screen.getByText('BOT').parentElement?.className).toBe('md-mention bot')
  const spoiler = hiddenSpoiler()
  await userEvent.click(spoiler)
  expect(spoiler.ariaExpanded).toBe('true')
  // The click landed on the hidden mention, yet only revealed it, as inert content takes no
  // clicks. Once revealed, the mention can be reached with Tab and pressed with Enter.
  expect(openProfile).not.toHaveBeenCalled()
  await userEvent.keyboard('{Tab}{Enter}')
  expect(document.activeElement?.className).toBe('md-mention me')
  expect(openProfile).toHaveBeenCalledWith({ userId: 'u', displayName: 'Ada', avatarAccent: 'default' })

  // Another body remounts the markdown, so the spoiler is a new one and hidden again, although the
  // former was revealed. This time the space bar opens it.
  rerender(view('||@Ada lied||'))
  const again = hiddenSpoiler()
  again.focus()
  await userEvent.keyboard(' ')
  expect(again.classList).toContain('revealed')
})

test('a mention inside a link opens the profile, and does not follow the link', () => {
  const openProfile = vi.fn()
  render(
    <ProfileViewerProvider value={{ openProfile, openReport() {} }}>
      <MessageContent body="[@Ada](https://evil.example)" mentions={[{ userId: 'u', name: 'Ada' }]} />
    </ProfileViewerProvider>,
  )
  // `fireEvent.click` returns false when a handler has cancelled the default action, which here
  // would be to follow the link.
  const isFollowed = fireEvent.click(screen.getByRole('button', { name: '@Ada' }))
  expect(isFollowed).toBe(false)
  expect(openProfile).toHaveBeenCalledOnce()
})

test.each([
  [
    '[bank.example](https://www.evil.example/a)',
    'Open link,Copy link,Copy link text,Copy domain',
    'evil.example',
    'Domain copied',
  ],
  ['[Ada](mailto:ada@a.example?subject=b)', 'Copy email address,Copy link text', 'Ada', 'Link text copied'],
  ['ada@a.example', 'Copy email address', 'ada@a.example', 'Email address copied'],
])('the menu of %s', async (body, rows, lastCopies, toast) => {
  const written = watchClipboard()
  render(
    <ToastProvider>
      <LinkMenuProvider>
        <MessageContent body={body} />
      </LinkMenuProvider>
    </ToastProvider>,
  )
  await userEvent.click(screen.getByRole('link'), { button: 'right' })
  const items = await screen.findAllByRole('menuitem')
  expect(items.map((item) => item.textContent.trim()).join()).toBe(rows)
  // End moves to the last row, which is why the table names the value of that one.
  await userEvent.keyboard('{End}{Enter}')
  await screen.findByText(toast)
  expect(written).toHaveBeenLastCalledWith(lastCopies)
  expect(screen.queryByRole('menu')).toBeNull()
})

test('a tall code block folds, gets its colours and copies whole', async () => {
  const written = watchClipboard()
  const code = Array(40).fill('let a = 1').join('\n')
  const container = draw(`\`\`\`js\n${code}\n\`\`\`\n\`\`\`\nlet short\n\`\`\``)
  const tall = container.querySelector('pre')
  expect(tall?.offsetHeight).toBe(180)
  // The query fails if it finds two such buttons, so it also shows that the short block has no
  // toggle.
  await userEvent.click(screen.getByRole('button', { name: 'Show more' }))
  await waitFor(() => expect(container.querySelectorAll('.hljs-keyword')).toHaveLength(40), { timeout: 30_000 })
  expect(tall?.offsetHeight).toBe(480)
  // Both blocks have a copy button; the first belongs to the tall one.
  fireEvent.click(screen.getAllByRole('button', { name: 'Copy code' })[0] ?? container)
  await screen.findByText('Copied')
  // `code` has no line feed at its end although the block was written with one, so this also
  // covers its removal.
  expect(written).toHaveBeenLastCalledWith(code)
})

/**
 * Row 2 stands for a collapsed message of a blocked author: the test draws no body for it, so the
 * word "blocked" must not turn up in a copy.
 */
const ROWS: Record<string, string> = { 1: 'one ||two|| all', 2: 'blocked', 3: 'three ||four|| 😀\n- five\n- six seven' }

/** What a selection from before one word to after another copies, without the heads. */
function copied(container: Element, from: string, to: string) {
  const find = (word: string): [Node, number] => {
    const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT)
    // Stops at the first text node that contains the word, so words must be chosen to occur first
    // where they are meant. A word found nowhere gives the offset -1, which the range refuses with
    // an error.
    while (texts.nextNode() && !texts.currentNode.nodeValue?.includes(word));
    return [texts.currentNode, texts.currentNode.nodeValue?.indexOf(word) ?? 0]
  }
  const range = document.createRange()
  const [end, offset] = find(to)
  range.setStart(...find(from))
  range.setEnd(end, offset + to.length)
  const text = threadCopyText(range, container, (id) => ({ authorName: 'Ada', ts: 0, body: ROWS[id] ?? '' }))
  // Splits the text at the line that heads each message, and drops what precedes the first head.
  // Without any text to copy the result is undefined, not an empty list.
  return text?.plain.split(/\n*Ada — .*\n/).slice(1)
}

test('a selection over rows copies what is selected, and no hidden words', () => {
  const { container } = render(
    Object.entries(ROWS).map(([id, body]) => (
      <div key={id} data-mid={id} className={id === '2' ? 'blocked-collapsed' : ''}>
        <b>{`head${id}`}</b>
        {id !== '2' && <MessageContent body={body} />}
        <i>{`chips${id}`}</i>
      </div>
    )),
  )
  // The hidden "four" lies inside the selection and comes out as "[spoiler]"; the list items copy
  // without their dashes.
  expect(copied(container, 'all', 'six')).toEqual(['all', 'Blocked message', 'three [spoiler] 😀\nfive\nsix'])
  // Starting inside a hidden word gives the whole placeholder, not part of the word. Row 3 is left
  // out, as only its head was selected.
  expect(copied(container, 'wo', 'head3')).toEqual(['[spoiler] all', 'Blocked message'])
  // With no words of a body selected, or with a selection inside a single row, there is no thread
  // text at all.
  expect(copied(container, 'chips1', 'head3')).toBeUndefined()
  expect(copied(container, 'one', 'all')).toBeUndefined()

  for (const spoiler of screen.getAllByRole('button')) fireEvent.click(spoiler)
  // Though revealed, a spoiler that the selection runs across still copies as "[spoiler]"; the one
  // in which it ends gives its word.
  expect(copied(container, 'one', 'four')).toEqual(['one [spoiler] all', 'Blocked message', 'three four'])
})
