import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { ensureAssets, PUBLIC_ASSETS } from './scripts/assets.mjs'
import { buildDefines } from './scripts/build-settings.mjs'
import { launchOptions } from './scripts/chromium.mjs'

await ensureAssets()

const provider = playwright({ launchOptions: launchOptions() })

export default defineConfig({
  define: buildDefines(),
  test: {
    // Limits for a test that hangs, wide enough for a busy machine.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    projects: [
      {
        extends: true,
        test: { name: 'node', include: ['{main,bridge,shared,service,runtime,packaging,scripts,e2e}/**/*.test.ts'] },
      },
      {
        extends: true,
        test: {
          name: 'page',
          include: ['src/**/*.test.{ts,tsx}'],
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
        optimizeDeps: { entries: ['src/**/*.browser.test.tsx'], include: ['react-dom/client'] },
        test: {
          name: 'browser',
          include: ['src/**/*.browser.test.tsx'],
          setupFiles: ['src/test-setup.ts'],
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
