import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensureAssets, PICTURES, placePictures } from './assets.mjs'
import { Failure, ROOT, run, tool } from './commands.mjs'
import { aloneIn } from './folder-lock.mjs'

const EVERY_BUNDLE_READS = [
  'package-lock.json',
  'build-settings.json',
  'scripts/build-settings.mjs',
  'scripts/licences.mjs',
]

const BUNDLES = {
  page: {
    // Vite's lock refuses any second build of the project, wherever it writes; ours is for each folder, and waits.
    command: () => [...tool('vite'), 'build', '--logLevel', 'warn', '--bypass-lock'],
    reads: ['src', 'popout', 'resources', 'shared', 'bridge', 'index.html', 'vite.config.ts'],
    prepare: emptyButForPictures,
  },
  // With the bridge script, the native modules and the local service.
  main: {
    command: () => [...tool('rolldown'), '--config', 'rolldown.config.ts'],
    reads: ['main', 'native', 'bridge', 'service', 'shared', 'rolldown.config.ts'],
  },
  runtime: {
    command: () => [...tool('rolldown'), '--config', 'runtime/rolldown.config.ts'],
    reads: ['runtime'],
  },
}

/** Thousands of pictures are too many to copy with every build. */
function emptyButForPictures(folder) {
  placePictures(folder)
  for (const name of readdirSync(folder)) if (name !== PICTURES) rmSync(join(folder, name), { recursive: true })
}

function filesOf(path) {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats || /\.test\.tsx?$/.test(path)) return []
  if (!stats.isDirectory()) return [[path, stats.size, stats.mtimeMs]]
  return readdirSync(path).flatMap((name) => filesOf(join(path, name)))
}

/** A stamp in the bundle's folder remembers what it was made from. */
async function buildBundle(name, out, settings) {
  const { command, reads, prepare } = BUNDLES[name]
  const files = [...EVERY_BUNDLE_READS, ...reads].flatMap((path) => filesOf(join(ROOT, path)))
  const stamp = createHash('sha256')
    .update(JSON.stringify([settings, files]))
    .digest('hex')
  const stampFile = join(out, name, '.stamp')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return

  rmSync(stampFile, { force: true })
  prepare?.(join(out, name))
  const env = { PALVORIN_OUT: out, PALVORIN_BUILD_SETTINGS: JSON.stringify(settings), NODE_ENV: 'production' }
  const { ok, output } = await run(command(), { env, quiet: true })
  if (!ok) throw new Failure(`The ${name} bundle couldn't be built:\n${output}`)
  if (/warn/i.test(output)) console.warn(output)
  writeFileSync(stampFile, stamp)
}

/** Builds what changed. PALVORIN_BUILD_SETTINGS overrides `settings`. */
export async function build(out, settings = {}) {
  await ensureAssets()
  const chosen = { ...settings, ...JSON.parse(process.env.PALVORIN_BUILD_SETTINGS ?? '{}') }
  const buildAll = () => Promise.allSettled(Object.keys(BUNDLES).map((name) => buildBundle(name, out, chosen)))
  const results = await aloneIn(out, buildAll)
  const failures = results.filter(({ status }) => status === 'rejected')
  if (failures.length > 0) throw new Failure(failures.map(({ reason }) => reason.message).join('\n'))
}
