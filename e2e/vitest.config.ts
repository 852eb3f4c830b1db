import { readdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { basename, join } from 'node:path'
import { defineConfig } from 'vitest/config'
import { BaseSequencer } from 'vitest/node'
import { buildSettings } from '../scripts/build-settings.mjs'
import { ROOT } from '../scripts/commands.mjs'
import { TEST_SETTINGS } from '../scripts/local-build.mjs'

/** A file runs a service and two or three clients, and each of those is several processes. */
const CORES_PER_FILE = 3

/** The `time-outs` files sleep through most of their run, so each adds a worker and needs no core. */
const WAITING_WORKERS = readdirSync(join(ROOT, 'e2e'), { recursive: true, encoding: 'utf8' }).filter(
  (file) => basename(file) === 'time-outs.e2e.ts',
).length

/** By file name, in any folder. A fresh clone has measured nothing yet, and one of these starting last would run on alone. */
const SLOWEST = ['time-outs', 'outage', 'recovery', 'updates', 'secrets', 'sign-in', 'accessibility']

function placeOf({ moduleId }: { moduleId: string }): number {
  const place = SLOWEST.indexOf(basename(moduleId, '.e2e.ts'))
  return place < 0 ? SLOWEST.length : place
}

class SlowestFirst extends BaseSequencer {
  override async sort(files: Parameters<BaseSequencer['sort']>[0]) {
    return (await super.sort(files)).sort((a, b) => placeOf(a) - placeOf(b))
  }
}

/** The mode names the suite: `e2e`, `look` or `bench`, which is also how its files end. */
export default defineConfig(({ mode }) => ({
  root: ROOT,
  define: { __BUILD_SETTINGS__: JSON.stringify({ ...buildSettings(), ...TEST_SETTINGS }) },
  test: {
    include: [`e2e/**/*.${mode}.ts`],
    setupFiles: ['e2e/support/setup.ts'],
    maxWorkers: mode === 'bench' ? 1 : Math.ceil(availableParallelism() / CORES_PER_FILE) + WAITING_WORKERS,
    sequence: { sequencer: SlowestFirst },
    testTimeout: mode === 'e2e' ? 240_000 : 300_000,
    hookTimeout: 120_000,
    disableConsoleIntercept: mode === 'bench',
  },
}))
