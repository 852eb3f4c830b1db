import { lazyScreen } from '../../ground/state/lazy-screen.tsx'
import { ConnectingCard } from './SignInFrame.tsx'

export { ConnectingCard, SignInFrame } from './SignInFrame.tsx'

export const AuthScreen = lazyScreen(() => import('./AuthScreen.tsx').then((m) => m.AuthScreen), ConnectingCard)
