import { resolve } from 'node:path'
import { defineConfig } from 'rolldown'
import { NATIVE_ENTRIES, nativeOutput } from '../entries.ts'

// Windows Node has no Electron, so the stand-in runtime starts the utility processes.
export default defineConfig({
  input: { ...NATIVE_ENTRIES, guest: 'native/testing/guest.ts', utility: 'runtime/utility/child.ts' },
  platform: 'node',
  external: ['koffi'],
  resolve: { alias: { electron: resolve('runtime/utility/process.ts') } },
  output: nativeOutput(String(process.env.PALVORIN_OUT)),
})
