import axe from 'axe-core'
import type { Page } from 'playwright'
import { faintTexts } from './contrast.ts'
import { inEachTheme } from './look.ts'

const GRAVE: axe.ImpactValue[] = ['serious', 'critical']
/** Its name must not give its words away. */
const HIDDEN_SPOILER = /^label-content-name-mismatch: <span class="md-spoiler"/
/** Its name holds the person's name, but not the avatar's letter or the line below. */
const PERSON_ROW =
  /^label-content-name-mismatch: <button type="button" class="row[^>]* aria-label="[^"]*View[^"]* profile"/
/** Its name is a sentence that says which copy, and so has a "the" among the button's words. */
const SERVER_COPY = /^label-content-name-mismatch: <button [^>]*aria-label="Remove the server copy of /
/** Its name has the friend's name between the button's two words. */
const ASK_NOW = /^label-content-name-mismatch: <button [^>]*aria-label="Ask [^"]* now"/

async function graveViolations(page: Page): Promise<string[]> {
  // Evaluated, since the page's policy refuses a script element.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  const violations = await page.evaluate<axe.Result[]>(
    `axe.run({ resultTypes: ['violations'], preload: false }).then(({ violations }) => violations)`,
  )
  return violations
    .filter(({ impact }) => impact && GRAVE.includes(impact))
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`))
    .filter((violation) => ![HIDDEN_SPOILER, PERSON_ROW, SERVER_COPY, ASK_NOW].some((known) => known.test(violation)))
}

/** Runs in the page. What shows only under the mouse must not lie in a finger's way before. */
const unseenButtons = () =>
  [...document.querySelectorAll('button, a')]
    .filter((button) => {
      const { x, y, width, height } = button.getBoundingClientRect()
      const isPressable = button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
      return isPressable && !button.checkVisibility({ opacityProperty: true })
    })
    .map((button) => `can be pressed unseen: ${button.outerHTML}`)

/** The accessibility faults of the page as it is now, in both themes. */
export async function barriersOn(page: Page): Promise<string[]> {
  // Nothing is to be measured halfway through a fade.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const found = await page.evaluate(unseenButtons)
  await inEachTheme(page, async (theme) => {
    const barriers = [...(await graveViolations(page)), ...(await faintTexts(page))]
    found.push(...barriers.map((barrier) => `${theme}: ${barrier}`))
  })
  await page.emulateMedia({ reducedMotion: null })
  return found
}

/** Collects over a whole test, so that one run reports every fault. */
export function audit() {
  const barriers: string[] = []
  const examine = async (page: Page, screen: string) => {
    barriers.push(...(await barriersOn(page)).map((barrier) => `${screen}, ${barrier}`))
  }
  return { barriers, examine }
}
