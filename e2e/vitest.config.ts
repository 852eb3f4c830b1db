import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { buildSettings } from '../scripts/build-settings.mjs'
import { ROOT } from '../scripts/commands.mjs'
import { TEST_SETTINGS } from '../scripts/local-build.mjs'

/** A file runs a service and two or three clients, and each of those is several processes. */
const CORES_PER_FILE = 2

/** The mode names the suite: `e2e`, `look` or `bench`, which is also how its files end. */
export default defineConfig(({ mode }) => ({
  root: ROOT,
  define: { __BUILD_SETTINGS__: JSON.stringify({ ...buildSettings(), ...TEST_SETTINGS }) },
  test: {
    include: [`e2e/**/*.${mode}.ts`],
    setupFiles: ['e2e/support/setup.ts'],
    maxWorkers: mode === 'bench' ? 1 : Math.ceil(availableParallelism() / CORES_PER_FILE),
    testTimeout: mode === 'e2e' ? 60_000 : 300_000,
    hookTimeout: 60_000,
    disableConsoleIntercept: mode === 'bench',
  },
}))
