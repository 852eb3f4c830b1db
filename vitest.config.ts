import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { buildDefines } from './scripts/build-settings.mjs'
import { launchOptions } from './scripts/chromium.mjs'

const provider = playwright({ launchOptions: launchOptions() })

export default defineConfig({
  define: buildDefines(),
  test: {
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
          setupFiles: ['src/test-setup.ts'],
        },
      },
      {
        extends: true,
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
