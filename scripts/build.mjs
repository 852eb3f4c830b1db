// npm run build: the program with the settings of `build-settings.json`.
import { build } from './bundles.mjs'
import { main } from './commands.mjs'
import { outFolder } from './local-build.mjs'
import { ensurePackages } from './packages.mjs'

await main(async () => {
  await ensurePackages()
  await build(outFolder())
  console.log(`Built into ${outFolder()}`)
})
