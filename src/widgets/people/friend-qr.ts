import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const FriendQr = lazyScreen(() => import('./FriendQr.tsx').then((m) => m.FriendQr))
