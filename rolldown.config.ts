import { defineConfig, type RolldownOptions } from 'rolldown'
import { NATIVE_ENTRIES, nativeOutput } from './native/entries.ts'
import { buildDefines } from './scripts/build-settings.mjs'
import { bundledLicences } from './scripts/licences.mjs'

const out = process.env.PALVORIN_OUT || 'out'
const common: RolldownOptions = { platform: 'node', external: ['electron'], transform: { define: buildDefines() } }

export default defineConfig([
  // CommonJS, so that `electron` can be served by `runtime/` where its binary is missing.
  // What it imports on first use, as the secret-chat vault, becomes a file beside it.
  {
    ...common,
    input: { main: 'main/index.ts' },
    plugins: [bundledLicences],
    output: { dir: `${out}/main`, format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name].cjs' },
  },
  // A sandboxed bridge script can only be one CommonJS file.
  { ...common, input: 'bridge/preload.ts', output: { file: `${out}/preload/preload.cjs`, format: 'cjs' } },
  // Loaded on first use. koffi finds its binary by its own place on the disk, so it can't be bundled.
  { ...common, input: NATIVE_ENTRIES, external: ['electron', 'koffi'], output: nativeOutput(`${out}/native`) },
  {
    ...common,
    input: 'service/main.ts',
    output: { file: `${out}/service/service.mjs`, format: 'esm', codeSplitting: false },
  },
])
