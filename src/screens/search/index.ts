import { lazyDialog } from '../../ground/ui/overlay/index.ts'

export const GlobalSearchPanel = lazyDialog(() => import('./GlobalSearchPanel.tsx').then((m) => m.GlobalSearchPanel))
