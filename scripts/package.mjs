// npm run package: the Windows installer, with the settings of `build-settings.json`. See packaging/README.md.
import { join } from 'node:path'
import { buildSettings } from './build-settings.mjs'
import { build } from './bundles.mjs'
import { Failure, main, ROOT } from './commands.mjs'
import { loadPackaging, VERSION } from './release-tools.mjs'
import { ensureWindowsBinaries } from './windows-binaries.mjs'

await main(async () => {
  const { builderConfig, installerName, RELEASE_DIR, releaseProblems, updateFeedFor } = await loadPackaging()
  const problems = releaseProblems(buildSettings())
  if (problems.length > 0)
    throw new Failure(['build-settings.json is not fit for a release:', ...problems].join('\n  '))

  await ensureWindowsBinaries()
  // Not PALVORIN_OUT: this is the folder that `package.json` names.
  await build(join(ROOT, 'out'))
  const builder = await import('electron-builder')
  await builder.build({ projectDir: ROOT, win: [], publish: 'never', config: builderConfig(VERSION, updateFeedFor()) })
  console.log(`Made ${join(RELEASE_DIR, installerName(VERSION))}. Clients take it after \`npm run sign-release\`.`)
})
