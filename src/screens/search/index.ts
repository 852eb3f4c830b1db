import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const GlobalSearchPanel = lazyScreen(() => import('./GlobalSearchPanel.tsx').then((m) => m.GlobalSearchPanel))
