export { loginErrorMessage, signupFailureText } from './texts.ts'
export { type Auth, useAuth } from './use-auth.ts'
export { addressAfterReset, problemWhileSignedIn, type ServerApi, useServerConfig } from './use-server-config.ts'
