// axe gives up on gradients, washes and overlaps. Here the page is photographed without its letters,
// and each text's colour is held against the pixels that really lie under it.
import type { Page } from 'playwright'
import { contrast, MIN_CONTRAST, over, type Rgb } from '../../src/ground/design/test-contrast.ts'

interface Lettering {
  words: string
  ink: Rgb
  opacity: number
  points: [x: number, y: number][]
}

const WITHOUT_LETTERS = '* { -webkit-text-fill-color: transparent !important; caret-color: transparent !important }'
/** Toasts let the pointer through, and hit testing must find them all the same. */
const SOLID_TOASTS = '.toast { pointer-events: auto }'

/** Runs in the page. Leaves out what is covered, disabled, hidden from everyone, or only a picture. */
function findLettering(): Lettering[] {
  const EXEMPT = '.sr, .face, :disabled, [aria-disabled="true"], .disabled, label:has(:disabled)'
  const brush = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!brush) throw new Error('No canvas')
  const opacityOf = (element: Element | null): number =>
    element ? Number(getComputedStyle(element).opacity) * opacityOf(element.parentElement) : 1

  const found: Lettering[] = []
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  for (let text = walker.nextNode(); text; text = walker.nextNode()) {
    const { parentElement: owner, textContent: words } = text
    if (!owner || !words || !/[\p{L}\p{N}]/u.test(words) || owner.closest(EXEMPT) || opacityOf(owner) === 0) continue
    const range = new Range()
    range.selectNode(text)
    const points = [...range.getClientRects()]
      .flatMap(({ x, y, width, height }) =>
        [0.1, 0.5, 0.9].map((along): [number, number] => [x + along * width, y + height / 2]),
      )
      .filter((point) => document.elementFromPoint(...point) === owner)
    brush.reset()
    brush.fillStyle = getComputedStyle(owner).color
    brush.fillRect(0, 0, 1, 1)
    const [red = 0, green = 0, blue = 0, alpha = 0] = brush.getImageData(0, 0, 1, 1).data
    if (points.length > 0)
      found.push({ words, ink: [red, green, blue], opacity: (opacityOf(owner) * alpha) / 255, points })
  }
  return found
}

/** Runs in the page, which can decode a picture. */
async function pixelsUnder([png, lettering]: readonly [string, Lettering[]]): Promise<Rgb[][]> {
  const picture = await createImageBitmap(new Blob([Uint8Array.from(atob(png), (byte) => byte.charCodeAt(0))]))
  const brush = new OffscreenCanvas(innerWidth, innerHeight).getContext('2d', { willReadFrequently: true })
  if (!brush) throw new Error('No canvas')
  brush.drawImage(picture, 0, 0, innerWidth, innerHeight)
  return lettering.map(({ points }) =>
    points.map(([x, y]) => {
      const [red = 0, green = 0, blue = 0] = brush.getImageData(x, y, 1, 1).data
      return [red, green, blue]
    }),
  )
}

async function measure(page: Page): Promise<string[] | 'moved'> {
  const lettering = await page.evaluate(findLettering)
  const png = await page.screenshot({ caret: 'initial' })
  if (JSON.stringify(await page.evaluate(findLettering)) !== JSON.stringify(lettering)) return 'moved'
  if (lettering.length === 0) throw new Error('The page shows no text to measure')

  const grounds = await page.evaluate(pixelsUnder, [png.toString('base64'), lettering] as const)
  return lettering.flatMap(({ words, ink, opacity }, index) => {
    const worst = Math.min(...(grounds[index] ?? []).map((ground) => contrast(over(ground, ink, opacity), ground)))
    return worst < MIN_CONTRAST ? [`“${words}” has a contrast of ${worst.toFixed(2)}`] : []
  })
}

/** The texts in sight that are too faint against what is behind them. */
export async function faintTexts(page: Page): Promise<string[]> {
  await page.evaluate((rules) => {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync(rules)
    document.adoptedStyleSheets.push(sheet)
  }, WITHOUT_LETTERS + SOLID_TOASTS)
  let faint = await measure(page)
  while (faint === 'moved') faint = await measure(page)
  await page.evaluate(() => void document.adoptedStyleSheets.pop())
  return faint
}
