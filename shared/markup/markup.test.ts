import { describe, expect, test } from 'vitest'
import { isPlainText, isQuickToParse, mustStayPlain } from './guards.ts'
import { deceptiveLinkHost, urlTransform } from './links.ts'
import { longPreviewEnd, splitLongBody } from './long-preview.ts'
import { findMentionSpans, sameMentions } from './mentions.ts'
import type { BodyBlock, BodyInline } from './normalize.ts'
import { parseMessageBody } from './parse.ts'

const ANA = { userId: 'u1', name: 'Ana' }
const ANA_LEE = { userId: 'u2', name: 'Ana Lee' }

/** "p(a strong(b))" */
function outline(node: BodyBlock | BodyInline): string {
  if (node.k === 'text') return node.text
  if (node.k === 'mention') return `mention(${node.name}${node.me ? ',me' : ''}${node.bot ? ',bot' : ''})`
  if (node.k === 'list') return `list${node.start}(${node.items.map((item) => item.map(outline).join('')).join(';')})`
  return `${node.k}(${'kids' in node ? node.kids.map(outline).join('') : 'text' in node ? node.text : ''})`
}

function outlineOf(...input: Parameters<typeof parseMessageBody>) {
  const parsed = parseMessageBody(...input)
  return parsed.kind === 'plain' ? 'plain' : parsed.blocks.map(outline).join('')
}

describe('parsing', () => {
  test.each([
    ['just words, 1 + 1', 'plain'],
    ['__a__ **b** ~c~ ~~d~~ ___e___', 'p(u(a) strong(b) strike(c) strike(d) em(u(e)))'],
    ['||a|| and ||b\nc||', 'p(spoiler(a) and spoiler(b\nc))'],
    ['||a||b||', 'p(spoiler(a)b||)'],
    ['||||', 'p(||||)'],
    ['||a **b**|| `||c||`', 'p(||a strong(b)|| code(||c||))'],
    ['# a\n#### b', 'h(a)p(b)'],
    ['|a|b|c|\n|-|-|-|\n|d| |e|', 'p(a b c)p(d  e)'],
    ['3. [x] a\n4. b', 'list3(p(a);p(b))'],
    ['a <b>b</b> ![c](https://c.example) [d][e]\n\n[e]: https://e.example', 'p(a <b>b</b>  link(d))'],
    ['[a](javascript:alert(1)) [b](b.example)', 'p(a link(b))'],
    ['<div>a</div>', 'plain'],
    ['~~~\n~~~', 'pre()'],
  ])('%j', (body, expected) => expect(outlineOf(body)).toBe(expected))

  test.each([
    ['[Ana]: ok\n[12:30]: lunch with [Ana]', 'p([Ana]: ok)p([12:30]: lunch with [Ana])'],
    ['[a]: a.example\n[a]: b.example\n\n![a] [b][a]', 'p([a]: b.example)p( link(b))'],
    ['![cat](https://a.example)', 'plain'],
    ['> # ![cat](https://a.example)', 'plain'],
    ['~~~ Happy birthday ~~~', 'p(~~~ Happy birthday ~~~)'],
    ['> ```let a = 1\n> a++', 'quote(pre(let a = 1\na++))'],
    [
      '[a]:https://a.example\n[^b]: (www.b.example), c',
      'p([a]:link(https://a.example))p([^b]: (link(www.b.example)), c)',
    ],
    ['[^a]: ||b https://c.example||', 'p([^a]: spoiler(b https://c.example))'],
    ['a[^1] b[^2]\n\n[^2]: c [^3]\n[^3]: d\n[^1]: e\n[^4]: [^4]', 'p(a[1] b[2])p([^4]: [^4])list1(p(e);p(c [3]);p(d))'],
  ])('every word of %j is shown', (body, expected) => expect(outlineOf(body)).toBe(expected))

  test.each([
    ['||https://a.example/b||', 'p(||link(https://a.example/b)||)'],
    ['(www.a.example/b).||c d||', 'p((link(www.a.example/b)).spoiler(c d))'],
    ['<https://a.example/||b>', 'p(link(https://a.example/||b))'],
  ])('the address in %j ends before a spoiler', (body, expected) => expect(outlineOf(body)).toBe(expected))

  test('a mention is found inside a spoiler, and a bot is never the viewer', () => {
    const mentions = [ANA, { userId: 'u1', name: 'Dice', kind: 'bot' } as const]
    expect(outlineOf('||@Ana|| @Dice `@Ana`', { mentions, selfId: 'u1' })).toBe(
      'p(spoiler(mention(Ana,me)) mention(Dice,bot) code(@Ana))',
    )
  })

  test.each([' a', 'a\nb', '[a]', 'a*', '1. a', '- a', '-\ta', '#', '- - -', '&amp;', 'WWW.a.example', ''])(
    '%j leaves the fast path',
    (body) => expect(isPlainText(body, false)).toBe(false),
  )
})

describe('hostile bodies', () => {
  test.each([
    ['25 quotes', `${'>'.repeat(25)}a`, false],
    ['26 quotes', `a\n${'> '.repeat(26)}a`, true],
    ['lists in lists', '+ '.repeat(25_000), true],
    ['mixed containers after a carriage return', `a\r${'1. > - [^a]: '.repeat(7)}a`, true],
    ['a long rule', '- '.repeat(40), false],
    ['an empty fence', '```js\n```', true],
    ['3000 brackets', '['.repeat(3000), false],
    ['3001 brackets', '['.repeat(3001), true],
    ['brackets in a fence', `\`\`\`\`\n\`\`\`\n${'['.repeat(3001)}`, false],
    ['brackets after a fence', `~~~\n~~~~ \n${'['.repeat(3001)}`, true],
  ])('%s', (_name, body, plain) => expect(mustStayPlain(body)).toBe(plain))

  test('emphasis too deep to draw is plain, and is not parsed in a hurry', () => {
    const body = `${'*'.repeat(400)}a${'*'.repeat(400)}`
    expect(outlineOf(body)).toBe('plain')
    expect(isQuickToParse(body)).toBe(false)
  })
})

describe('mentions', () => {
  test.each([
    ['@Ana Lee and @Ana', ['@Ana Lee', '@Ana']],
    ['@Ana Leeds', ['@Ana']],
    ['é@Ana @Ana2 @ana @@Ana', ['@Ana']],
  ])('%j', (text, found) => {
    const spans = findMentionSpans(text, [ANA, ANA_LEE, { userId: 'u3', name: '' }])
    expect(spans.map(({ start, end }) => text.slice(start, end))).toEqual(found)
  })

  test('lists are the same whatever their order and repeats', () => {
    expect(sameMentions([ANA, ANA_LEE], [ANA_LEE, ANA, ANA])).toBe(true)
    expect(sameMentions(undefined, [])).toBe(true)
    expect(sameMentions([ANA], [{ ...ANA, kind: 'bot' }])).toBe(false)
  })
})

describe('links', () => {
  test.each([
    ['MAILTO:a@b.example', 'MAILTO:a@b.example'],
    ['Yard.example/Plan', 'https://yard.example/Plan'],
    ['yard.example?a', 'https://yard.example/?a'],
    ['10.0.0.1:80', 'https://10.0.0.1:80/'],
    ...['JavaScript:a.b()', 'file:///a.b', '//a.example', '/a.b', '#a.b', 'url', 'a.example:80'].map((url) => [
      url,
      '',
    ]),
  ])('%j links to %j', (address, href) => expect(urlTransform(address)).toBe(href))

  test.each([
    ['bank.example', 'https://evil.example/bank.example', 'evil.example'],
    ['https://bank.example', 'https://bank.example@evil.example', 'evil.example'],
    ['bank.example', 'https:evil.example', 'evil.example'],
    ['bank.example', 'https://evil.example\\@bank.example', 'evil.example'],
    ['bank.example', 'http://2130706433', '127.0.0.1'],
    ['bank.example', 'mailto:a@evil.example', 'evil.example'],
    ['https://bank.example/\ufefflog\u200ain', 'https://evil.example', 'evil.example'],
    ['bank\u2024example', 'https://evil.example', 'evil.example'],
    ['bank\ua4f8example', 'https://evil.example', 'evil.example'],
    ['https://www.bank.example@evil.example/a', 'https://www.bank.example@evil.example/a', 'evil.example'],
    ['my bank', 'https://bank\ua4f8example:a@evil.example', 'evil.example'],
    ['my bank', 'https://x:bank.example@evil.example', 'evil.example'],
    ['\u200bhttps://bank.example', 'https://evil.example', 'evil.example'],
    ['🔒https://bank.example', 'https://evil.example', 'evil.example'],
    ['\u2066“(bank.example)”', 'https://evil.example', 'evil.example'],
    ['look: www.bank.example now', 'https://evil.example', 'evil.example'],
    ['look \u202eelpmaxe.knab//:sptth', 'https://evil.example', 'evil.example'],
    ['(https://bank.example), https://www.bank.example!', 'https://bank.example/a', undefined],
    ['ask bank.example', 'https://evil.example', undefined],
    ['#1.2', 'https://a.example', undefined],
    ['https://ada@a.example', 'https://ada@a.example', undefined],
    ['\u202emoc.knab', 'https://moc.knab', 'moc.knab'],
    ['www.Bank.example', 'https://bank.example/a', undefined],
    ['https://münchen.example', 'https://m%C3%BCnchen.example', undefined],
    ['https://bank.example:443', 'https://bank.example:443', undefined],
    ['my bank', 'https://evil.example', undefined],
  ])('%j to %j warns of %j', (words, href, host) => expect(deceptiveLinkHost(words, href)).toBe(host))
})

describe('the preview of a long body', () => {
  const a = (count: number) => 'a'.repeat(count)

  test.each([
    ['no long body', a(2000), 2000],
    ['the last space', `${a(1900)} ${a(100)}`, 1900],
    ['a space too far back', `${a(1800)} ${a(300)}`, 2000],
    ['a pair of surrogates', `${a(1999)}😀`, 1999],
    ['a mention across the cut', `${a(1993)} @Ana Lee`, 1994],
    ['a mention up to the cut', `${a(1991)} @Ana Lee a`, 2000],
    ['a spoiler across the cut', `${a(1990)}||${a(8)} secret||`, 1990],
    ['a whole spoiler', `||a||${a(1995)} a`, 2000],
    ['a spoiler in a list in a quote', `> - a ||${a(2000)}||`, 6],
    ['a spoiler before footnotes', `a[^1] || b\n\n[^1]: c\n\nd ||${a(2000)}||`, 23],
    ['a spoiler in a footnote', `a[^1]\n\n[^1]: ||${a(2000)}||\n\nb`, 13],
    ['more lone markers than steps', `||a|| ${'*a* || '.repeat(20)}${a(2000)}`, 0],
  ])('%s', (_name, body, end) => expect(longPreviewEnd(body, [ANA_LEE])).toBe(end))

  test('is trimmed, and tells the whole length', () => {
    expect(splitLongBody(`${a(1998)}   b`)).toEqual({ preview: a(1998), longLen: 2002 })
    expect(splitLongBody('a ')).toEqual({ preview: 'a ' })
  })
})
