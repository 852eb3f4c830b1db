// npm run picture -- [--profile NAME] [file.png]: photographs the window that `npm start` runs headless.
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from 'playwright'
import { Failure, main } from './commands.mjs'
import { CLIENT_DATA } from './local-build.mjs'

await main(async () => {
  const { values, positionals } = parseArgs({ options: { profile: { type: 'string' } }, allowPositionals: true })
  const addressFile = join(CLIENT_DATA, values.profile ? `profile-${values.profile}` : '', 'debug-address')
  if (!existsSync(addressFile)) throw new Failure('No such client runs headless or with PALVORIN_DEBUG_PORT=0.')

  const path = resolve(process.env.INIT_CWD ?? '.', positionals[0] ?? 'window.png')
  const browser = await chromium.connectOverCDP(readFileSync(addressFile, 'utf8').trim(), { noDefaults: true })
  try {
    const page = browser
      .contexts()[0]
      .pages()
      .find((page) => page.url().includes('/index.html'))
    if (!page) throw new Failure("The client's window isn't open yet.")
    await page.screenshot({ path })
    console.log(path)
  } finally {
    await browser.close()
  }
})
