import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const CallScreen = lazyScreen(() => import('./CallScreen.tsx').then((m) => m.CallScreen))
