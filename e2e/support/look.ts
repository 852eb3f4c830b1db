import { mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { chromium, type Page } from 'playwright'
import type { ColorScheme } from '../../runtime/options.ts'
import { launchOptions } from '../../scripts/chromium.mjs'
import { ROOT } from '../../scripts/commands.mjs'
import { BUILD_SETTINGS } from '../../shared/build-settings.ts'
import { atEnd, tempFolder } from './lifetime.ts'

const FOLDER = resolve(ROOT, process.env.PALVORIN_LOOK ?? 'look')
const THEMES = ['dark', 'light'] as const
/** The window's usual size, and its smallest. */
const USUAL = { width: 1180, height: 800 }
const SMALLEST = { width: 820, height: 540 }

/** As the system's scheme, which the page follows, and by its attribute for a page that doesn't. */
async function setTheme(page: Page, theme: ColorScheme) {
  await page.emulateMedia({ colorScheme: theme })
  await page.evaluate(async (theme) => {
    document.documentElement.dataset.theme = theme
    await document.fonts.ready
    await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
  }, theme)
}

/** Four pictures of what the page shows now: `<name>-<theme>-<width>x<height>.png`. */
export async function photograph(page: Page, name: string) {
  mkdirSync(FOLDER, { recursive: true })
  const themeBefore = await page.evaluate(() => (document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'))
  for (const size of [SMALLEST, USUAL]) {
    await page.setViewportSize(size)
    for (const theme of THEMES) {
      await setTheme(page, theme)
      const path = join(FOLDER, `${name}-${theme}-${size.width}x${size.height}.png`)
      await page.screenshot({ path, animations: 'disabled' })
    }
  }
  await setTheme(page, themeBefore)
}

/** Builds the UI kit's gallery, and answers how to open a section of it. */
export async function openKit(): Promise<(section?: string) => Promise<Page>> {
  const { build, preview } = await import('vite')
  const root = join(ROOT, 'e2e/look/kit')
  const define = { __BUILD_SETTINGS__: JSON.stringify(BUILD_SETTINGS) }
  const config = {
    configFile: false,
    root,
    define,
    logLevel: 'error',
    build: { outDir: tempFolder(), emptyOutDir: true },
  } as const
  await build(config)
  const server = await preview({ ...config, preview: { host: '127.0.0.1', port: 0 } })
  atEnd(() => server.close())
  const browser = await chromium.launch(launchOptions())
  atEnd(() => browser.close())

  return async (section = '') => {
    const page = await browser.newPage({ viewport: USUAL })
    await page.goto(`${server.resolvedUrls?.local[0]}#${section}`)
    return page
  }
}
