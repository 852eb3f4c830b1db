export { AuthScreen } from './AuthScreen.tsx'
export { ConnectingCard, Doorstep } from './Doorstep.tsx'
export { type Auth, useAuth } from './use-auth.ts'
export { type ServerApi, useServerConfig } from './use-server-config.ts'
