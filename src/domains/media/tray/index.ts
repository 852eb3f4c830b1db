export type { FileHashing, TrayItem } from './types.ts'
export { useComposerIdentityReset, useMediaComposer } from './use-media-composer.ts'
