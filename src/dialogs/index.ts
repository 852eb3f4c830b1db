export { AppOverlays } from './AppOverlays.tsx'
export { type Overlays, useAppOverlays } from './use-app-overlays.ts'
