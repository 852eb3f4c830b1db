import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export type { DmThreadHostProps } from './dm/DmThreadHost.tsx'
export { GroupThreadHost } from './group-thread.ts'
export * from './secret-thread.ts'

export const DmThreadHost = lazyScreen(() => import('./dm/DmThreadHost.tsx').then((m) => m.DmThreadHost))
