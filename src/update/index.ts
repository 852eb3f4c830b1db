export { UpdateBanners } from './UpdateBanners.tsx'
export { MinVersionHost } from './UpdateRequiredScreen.tsx'
export { type AutoUpdate, useAutoUpdate } from './use-auto-update.ts'
