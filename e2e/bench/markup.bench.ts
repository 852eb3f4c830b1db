import type { Page } from 'playwright'
import { test } from 'vitest'
import { MAX_LONG_TEXT_LEN, MAX_TEXT_LEN } from '../../shared/limits.ts'
import { atHome, conversationRow, expect, newFriendOf, printFigure } from '../support/index.ts'

const fill = (piece: string, length: number) => piece.repeat(length).slice(0, length)
const PARAGRAPH = 'The **survey** came back and the [keel bolts](https://yard.example) are fine, all twelve of them. '

const BODIES: Record<string, (length: number) => string> = {
  'an honest document': (n) => fill(`## Survey\n\n${PARAGRAPH.repeat(3)}\n\n- the first of them\n- the second\n\n`, n),
  'lists in lists': (n) => fill('+ ', n),
  'lines of 24 lists': (n) => fill(`${'+ '.repeat(24)}a\n`, n),
  'one long run of stars': (n) => `${fill('*', n / 2 - 1)}a${fill('*', n / 2)}`,
  'many runs of stars': (n) => fill('*a ', n / 2) + fill('a* ', n / 2),
  'closing brackets': (n) => fill('a]', n),
  'a wide table': (n) => `${fill('|a', n / 4 - 1)}\n${fill('|-', n / 4 - 1)}\n${fill('a\n', n / 2)}`,
  'a long table': (n) => `|a|b|\n|-|-|\n${fill('|a|b|\n', n - 12)}`,
  'list items': (n) => fill('- the next item of the list here\n', n),
  links: (n) => fill('www.yard.example and words ', n),
  spoilers: (n) => fill('||a|| ', n),
  emoji: (n) => fill('😀', n),
  code: (n) => `\`\`\`js\n${fill('a(1);', n - 6)}`,
}

/** The longest task of the page's thread during `work`, in processor time, which other programs don't lengthen. */
async function longestTask(page: Page, work: () => Promise<unknown>) {
  const session = await page.context().newCDPSession(page)
  const events: { pid?: unknown; tid?: unknown; tdur?: unknown; args?: unknown }[] = []
  session.on('Tracing.dataCollected', ({ value }) => events.push(...value))
  await session.send('Tracing.start', { categories: '-*,toplevel,__metadata' })
  await work()
  await Promise.all([new Promise((done) => session.once('Tracing.tracingComplete', done)), session.send('Tracing.end')])
  await session.detach()
  const threads = events.filter(({ args }) => JSON.stringify(args)?.includes('CrRendererMain'))
  const tasks = events.filter(({ pid, tid }) => threads.some((thread) => thread.pid === pid && thread.tid === tid))
  return tasks.reduce((longest, { tdur }) => Math.max(longest, Number(tdur ?? 0)), 0) / 1000
}

test('the worst bodies', async () => {
  const { service, self, page } = await atHome('Ada')
  const bea = newFriendOf(service, self, 'Bea')
  const message = service.post(bea.id, self.id, '```js\nlet warm\n```')
  await conversationRow(page, 'Bea').click()
  await page.locator('.hljs-keyword').waitFor()
  let editedAt = message.ts

  async function show(body: string) {
    service.faults.push({ type: 'dm-edited', messageId: message.id, body, editedAt: ++editedAt }, self.id)
    const content = page.locator('.md-content')
    if (body === 'next') return expect(content).toHaveText(body)
    await page.waitForFunction(
      () => document.querySelector('.md-content')?.firstChild?.firstChild?.nodeValue !== 'next',
    )
    if (body.length > MAX_TEXT_LEN) {
      await page.getByRole('button', { name: /^Show more · / }).click()
      await page.waitForFunction(
        (least) => (document.querySelector('.md-content')?.textContent.length ?? 0) > least,
        2 * MAX_TEXT_LEN,
      )
    }
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 100))))
  }

  for (const length of [MAX_TEXT_LEN, MAX_LONG_TEXT_LEN]) {
    for (const [name, bodyOf] of Object.entries(BODIES)) {
      await show('next')
      const longest = await longestTask(page, () => show(bodyOf(length)))
      const elements = await page.locator('.md-content *').count()
      printFigure(`longest task: ${name}, ${length} (${elements} elements)`, longest, 'ms', 50)
    }
  }
}, 240_000)
