import { defineConfig, type RolldownOptions } from 'rolldown'
import { buildDefines } from './scripts/build-settings.mjs'

const out = process.env.PALVORIN_OUT ?? 'out'
const common: RolldownOptions = { platform: 'node', external: ['electron'], transform: { define: buildDefines() } }

export default defineConfig([
  // CommonJS, so that `electron` can be served by `runtime/` where its binary is missing.
  { ...common, input: 'main/index.ts', output: { file: `${out}/main/main.cjs`, format: 'cjs' } },
  // A sandboxed bridge script can only be one CommonJS file.
  { ...common, input: 'bridge/preload.ts', output: { file: `${out}/preload/preload.cjs`, format: 'cjs' } },
  { ...common, input: 'service/main.ts', output: { file: `${out}/service/service.mjs`, format: 'esm' } },
])
