export { AuthScreen } from './AuthScreen.tsx'
export { ConnectingCard, SignInFrame } from './SignInFrame.tsx'
