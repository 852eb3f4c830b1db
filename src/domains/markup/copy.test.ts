/*
 * Checks the clipboard forms of single bodies and of whole transcripts. Bodies go straight through
 * bodyCopyText, while transcript messages are built by copyMessageOf or written out by hand and
 * then joined by formatMessagesForCopy. A fixed format replaces the real time and date functions,
 * so the results don't depend on locale or time zone.
 */
import { expect, test } from 'vitest'
import { bodyCopyText, truncatedCopyText } from './copy-body.ts'
import { copyMessageOf, formatMessagesForCopy } from './transcript.ts'

const MARKER = '[…message continues — open it to copy all of it]'

// Each row holds a body, its plain form and its HTML. The first two results have no paragraph
// element, which shows that these bodies were taken as plain and not built from blocks.
test.each([
  ['a & "b"', 'a & "b"', 'a &amp; &quot;b&quot;'],
  ['<script>\nx()', '<script>\nx()', '&lt;script&gt;<br>x()'],
  ['use Vec<String> here', 'use Vec<String> here', '<p>use Vec&lt;String&gt; here</p>'],
  [
    '<div>a</div>\n\nb[^1]\n\n[^1]: c',
    '<div>a</div>\n\nb[1]\n\n1. c',
    '<p>&lt;div&gt;a&lt;/div&gt;</p><p>b[1]</p><ol><li><p>c</p></li></ol>',
  ],
  ['# a ||b||', 'a [spoiler]', '<p><b>a [spoiler]</b></p>'],
  ['__a__ *b* ~c~ `<d>`', 'a b c <d>', '<p><u>a</u> <i>b</i> <s>c</s> <code>&lt;d&gt;</code></p>'],
  ['3. a\n\n   b\n4. c', '3. a\n   \n   b\n4. c', '<ol start="3"><li><p>a</p><p>b</p></li><li><p>c</p></li></ol>'],
  ['> a\n>\n> b\n\n---', '> a\n> \n> b\n\n---', '<blockquote><p>a</p><p>b</p></blockquote><hr>'],
  ['```js\n<a>\n```', '<a>', '<pre><code>&lt;a&gt;</code></pre>'],
  [
    '[a.example](https://b.example/"x)',
    'a.example (⚠ goes to b.example)',
    '<p><a href="https://b.example/&quot;x">a.example</a> (⚠ goes to b.example)</p>',
  ],
])('%j copies in both forms', (body, plain, html) => expect(bodyCopyText(body)).toEqual({ plain, html }))

test('a preview says that it is one', () => {
  expect(truncatedCopyText('a')).toEqual({ plain: `a\n${MARKER}`, html: `a<div><i>${MARKER}</i></div>` })
})

/**
 * Timestamps up to 9 share one day and later ones share another, so 1 and 10 fall on different
 * days.
 */
const FORMAT = { time: (ts: number) => `t${ts}`, date: () => 'day', dayKey: (ts: number) => String(ts > 9) }
const MESSAGE = { id: 'm', fromUserId: 'u', ts: 1, body: 'start' }

test('a transcript names authors, sources, rolls and files', () => {
  const forwardedFrom = { authorName: 'Bea', authorHandle: 'Bea#1234' }
  const attachments = [{ kind: 'voice', name: 'a.ogg' } as const]
  // The first two are previews with the same fullLen: without the full text the entry ends in the
  // marker, with it the marker is gone. Eve's entry has a file and a source as well, but hiddenAs
  // must win over both.
  const messages = [
    copyMessageOf({ ...MESSAGE, fullLen: 3000, forwardedFrom }, '<Ada>'),
    copyMessageOf({ ...MESSAGE, fullLen: 3000 }, 'Ada', 'start and ||end||'),
    copyMessageOf({ ...MESSAGE, ai: { tokenName: 'Scribe' } }, 'Ada'),
    { authorName: 'Ada', ts: 2, body: '🎲 ', diceValue: 4 },
    { authorName: 'Ada', ts: 3, body: ' ', attachments },
    { authorName: 'Eve', ts: 4, body: 'a', attachments, forwardedFrom: 'Bea', hiddenAs: 'Blocked message' },
  ]
  const { plain, html } = formatMessagesForCopy(messages, FORMAT)
  expect(plain.split('\n\n')).toEqual([
    `<Ada> — t1\nForwarded from Bea#1234\nstart\n${MARKER}`,
    'Ada — t1\nstart and [spoiler]',
    'Ada (AI) — t1\nstart',
    'Ada — t2\n🎲 4',
    'Ada — t3\n[Voice message: a.ogg]',
    'Eve — t4\nBlocked message',
  ])
  expect(html).toMatch(/^<div><b>&lt;Ada&gt;<\/b> — t1<\/div><div><i>Forwarded from Bea#1234<\/i><\/div>/)
})

// Empty bodies add no line, so each entry is its heading alone.
test('a transcript over two days dates every message', () => {
  const messages = [1, 10].map((ts) => ({ authorName: 'Ada', ts, body: '' }))
  expect(formatMessagesForCopy(messages, FORMAT).plain).toBe('Ada — day t1\n\nAda — day t10')
})

// Both bodies exceed 3000 characters and neither was prepared. The first is cut and ends in the
// marker, with its spoiler still hidden. The second is parsed to its end, as the missing signs
// around the last word show.
test('a transcript cuts a long, tangled text that was never parsed, and takes a long plain one whole', () => {
  const copied = (body: string) => formatMessagesForCopy([{ authorName: 'Ada', ts: 0, body }]).plain
  expect(copied(`||secret|| ${'word, '.repeat(500)}end`)).toMatch(/\[spoiler\] word.*,\n\[…message continues.*$/)
  expect(copied(`${'word '.repeat(700)}**end**`)).toMatch(/word end$/)
})
