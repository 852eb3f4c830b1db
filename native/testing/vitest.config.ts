import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    dir: 'native',
    include: ['**/*.windows.ts'],
    // There is one screen and one keyboard.
    fileParallelism: false,
    testTimeout: 120_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 30_000 } },
  },
})
