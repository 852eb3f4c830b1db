// npm run picture [PROFILE] [FILE.png]: photographs the window that `npm start` runs headless.
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { chromium } from 'playwright'
import { Failure, main } from './commands.mjs'
import { CLIENT_DATA } from './local-build.mjs'

await main(async () => {
  const words = process.argv.slice(2)
  // The words may come in either order: `anna shot.png` and `shot.png anna` both photograph the
  // profile `anna`. Without a `.png` word the picture is `window.png`.
  const file = words.find((word) => word.endsWith('.png')) ?? 'window.png'
  const profile = words.find((word) => word !== file)
  const addressFile = join(CLIENT_DATA, profile ? `profile-${profile}` : '', 'debug-address')
  if (!existsSync(addressFile)) throw new Failure('No such client runs headless or with PALVORIN_DEBUG_PORT=0.')

  // npm runs scripts in the package's folder; INIT_CWD is the one the command was typed in, where
  // a relative name should lead.
  const path = resolve(process.env.INIT_CWD ?? '.', file)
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
    // Only disconnects: a browser reached over CDP keeps running.
    await browser.close()
  }
})
