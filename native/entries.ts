/** Each becomes `<name>.cjs` in one folder, where the modules look for their utility processes. */
export const NATIVE_ENTRIES = {
  inputcap: 'native/inputcap/index.ts',
  'key-hook-process': 'native/inputcap/key-hook-process.ts',
  audiocap: 'native/audiocap/index.ts',
  'capture-process': 'native/audiocap/capture-process.ts',
}

export const nativeOutput = (dir: string) =>
  ({ dir, format: 'cjs', entryFileNames: '[name].cjs', chunkFileNames: '[name].cjs', cleanDir: true }) as const
