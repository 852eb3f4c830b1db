/*
 * Bundles the Node entries as CommonJS and the browser ones as self-running functions, which keep
 * their names out of the page's global scope. An empty PALVORIN_OUT counts as unset.
 */
import { defineConfig } from 'rolldown'

const out = `${process.env.PALVORIN_OUT || 'out'}/runtime`

export default defineConfig([
  { input: 'runtime/main.ts', platform: 'node', output: { file: `${out}/runtime.cjs`, format: 'cjs' } },
  { input: 'runtime/utility/child.ts', platform: 'node', output: { file: `${out}/utility.cjs`, format: 'cjs' } },
  { input: 'runtime/page/index.ts', platform: 'browser', output: { file: `${out}/page.js`, format: 'iife' } },
  {
    input: 'runtime/page/port-exchange.ts',
    platform: 'browser',
    output: { file: `${out}/port-exchange.js`, format: 'iife' },
  },
])
