import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PageSetup } from '../bridge/messages.ts'
import { options } from '../options.ts'

/** `page/`, with its setup and the program's bridge script, in a scope that the page can't reach. */
export function pageScript(
  address: string,
  { preload, additionalArguments = [] }: Electron.WebPreferences,
  reportsKeys: boolean,
): string {
  const setup: PageSetup = {
    address,
    headless: options.headless,
    platform: process.platform,
    argv: additionalArguments,
    reportsKeys,
  }
  return `((setup, preload) => {
${readFileSync(join(__dirname, 'page.js'), 'utf8')}
})(${JSON.stringify(setup)}, (require, module, exports, process) => {
${preload ? readFileSync(preload, 'utf8') : ''}
})`
}
