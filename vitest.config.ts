import { createRequire } from 'node:module'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { ensureAssets, PUBLIC_ASSETS } from './scripts/assets.mjs'
import { buildDefines } from './scripts/build-settings.mjs'
import { launchOptions } from './scripts/chromium.mjs'

await ensureAssets()

/** Lets a page call itself on a machine that has no network and no devices. */
const CALL_SWITCHES = [
  '--allow-loopback-in-peer-connection',
  '--autoplay-policy=no-user-gesture-required',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
]

/** Its browser build decodes "&amp;" with an element. */
const ENTITIES = 'decode-named-character-reference'

const provider = playwright({ launchOptions: { ...launchOptions(), args: CALL_SWITCHES } })

export default defineConfig({
  define: buildDefines(),
  test: {
    // Limits for a test that hangs, wide enough for a busy machine.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // Tests name dates in American English, whatever the machine's language.
    env: { LC_ALL: 'en_US.UTF-8' },
    expect: { poll: { timeout: 40_000 } },
    projects: [
      {
        extends: true,
        test: { name: 'node', include: ['{main,bridge,runtime,packaging,scripts,e2e}/**/*.test.ts'] },
      },
      {
        extends: true,
        test: {
          name: 'service',
          include: ['{service,shared}/**/*.test.ts'],
          // These keep nothing between tests, so a worker loads their modules once.
          isolate: false,
          restoreMocks: true,
        },
      },
      {
        extends: true,
        test: {
          name: 'page',
          include: ['{src,popout}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.tsx'],
          environment: 'happy-dom',
          // Loads happy-dom once for each worker; every file still gets modules and globals of its own.
          pool: 'vmThreads',
          setupFiles: ['src/test-setup.ts'],
        },
      },
      {
        extends: true,
        publicDir: PUBLIC_ASSETS,
        // The worker that parses long messages has no document; `vite.config.ts` does the same for the build.
        resolve: { alias: { [ENTITIES]: createRequire(import.meta.url).resolve(ENTITIES) } },
        // With the whole page among the entries, no dependency is found late: that would reload the running tests.
        optimizeDeps: { entries: ['src/main.tsx', 'src/**/*.browser.test.tsx'], include: ['react-dom/client'] },
        test: {
          name: 'browser',
          include: ['src/**/*.browser.test.tsx'],
          setupFiles: ['src/test-setup.ts', 'src/browser-test-setup.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider,
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
})
