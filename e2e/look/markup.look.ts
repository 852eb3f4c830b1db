/*
 * Photographs how message markup is drawn, one sheet of sample bodies per test. Each test hands
 * its sheet to show, which signs in, posts the bodies from a friend, opens that conversation and
 * returns the page once the bodies have settled. The words and code tests then click or hover
 * between photographs on the same page, so their later pictures build on the earlier steps.
 */
import { test } from 'vitest'
import { atHome, conversationRow, expect, newFriendOf, photograph } from '../support/index.ts'

const fenced = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``
/**
 * Index 0 becomes day 1, so the lines run from day 1 to day 30. The code test clicks Show more
 * without choosing among matches, so just one block of its sheet may offer that button.
 */
const TIDES = Array.from({ length: 30 }, (_, day) => `tides.push({ day: ${day + 1}, high: "08:40" }) // measured`)

const SHEETS = {
  words: [
    'The keel bolts are **fine**, *all twelve*, __checked twice__, ~~thirteen~~, ___both___ and `M16 × 240` 🎉',
    '> Moisture in the garboard plank is down to 14 %.\n> No objection to a launch this week.',
    'The name on the transom is ||finally straight 😀||, and the paint is ||still wet||. @Mirel and @Ilvo know.',
    'See https://harbour.example/tides, [the plan](harbour.example/plan) or write to ilvo@harbour.example',
    '[bank.example](https://evil.example/login) and [press here](javascript:alert(1)) <b onclick="x()">raw</b>',
    'Two  spaces, a break  \nand a line\n\nand a paragraph',
    '⛵🎉',
    '😀😀😀😀😀',
    '👍👍👍👍👍👍👍👍',
    'مرحبا **بالعالم**، هذه ||مفاجأة|| لك\n- واحد\n- اثنان',
    '龙骨螺栓**都很好**，一共`十二`个。',
  ],
  blocks: [
    '# Launch day\n## Before\n### The crane\n#### Small print\nAll of it counts.\n\n---\nBelow the line',
    '- bunting\n  - red\n  - blue\n- [x] gloves\nand boots\n\n9. ninth\n10. tenth\n\n> outer\n> > inner',
    '| Day | High water |\n|---|---|\n| Thursday | 08:40 |\n| Friday | **09:25** |\n\nBy the table[^1]\n\n[^1]: of last year',
  ],
  code: [
    `If the tide agrees:\n${fenced('python', 'slot = next(t for t in tides("Thu") if t.hour >= 7)\nprint(slot)  # 08:40')}`,
    fenced('', `no language, and a long line ${'that goes on and on '.repeat(10)}`),
    fenced('nonesuch', 'no such grammar 🎉'),
    fenced('js', TIDES.join('\n')),
  ],
}

async function show(bodies: string[]) {
  const { service, self, page } = await atHome('Mirel')
  const ilvo = newFriendOf(service, self, 'Ilvo')
  const mentions = [
    { userId: self.id, name: 'Mirel' },
    { userId: ilvo.id, name: 'Ilvo' },
  ]
  for (const body of bodies) service.post(ilvo.id, self.id, body, { mentions })
  await page.reload() // without the toasts
  await conversationRow(page, 'Ilvo').click()
  // The assertion retries until as many bodies are done as were posted, and one still marked
  // aria-busy doesn't count. Without it a photograph could catch half-drawn markup.
  await expect(page.locator('.md-content:not([aria-busy])')).toHaveCount(bodies.length)
  return page
}

test('words, and the menu of a link', async () => {
  const page = await show(SHEETS.words)
  // nth counts from 0, so this reveals the second spoiler and leaves the first covered: the
  // picture holds both states.
  await page.getByRole('button', { name: 'Spoiler, click to reveal' }).nth(1).click()
  await photograph(page, 'markup-words')
  await page.getByRole('link', { name: 'bank.example' }).click({ button: 'right' })
  await photograph(page, 'markup-link-menu')
})

test('blocks', async () => {
  await photograph(await show(SHEETS.blocks), 'markup-blocks')
})

test('code', async () => {
  const page = await show(SHEETS.code)
  // Hover waits for the element to exist, so no picture is taken before a keyword has been
  // highlighted.
  await page.locator('.hljs-keyword').first().hover()
  await photograph(page, 'markup-code')
  await page.getByRole('button', { name: 'Show more' }).click()
  await photograph(page, 'markup-code-expanded')
})
