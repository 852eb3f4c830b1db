import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export type { DmThreadHostProps } from './dm/DmThreadHost.tsx'

export const DmThreadHost = lazyScreen(() => import('./dm/DmThreadHost.tsx').then((m) => m.DmThreadHost))
export const GroupThreadHost = lazyScreen(() => import('./group/GroupThreadHost.tsx').then((m) => m.GroupThreadHost))
