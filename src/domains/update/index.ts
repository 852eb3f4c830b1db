export { type InstallFailure, versionSuffix } from './banner.ts'
export { type AutoUpdate, useAutoUpdate } from './use-auto-update.ts'
