import { app, safeStorage } from 'electron'
import { systemClock } from '../../shared/clock.ts'
import { systemFetch } from '../system-fetch.ts'
import { createAuthPost } from './auth-post.ts'
import type { MainLogin } from './login-record.ts'
import { platformSecretStore } from './secret-store.ts'
import { createSession, type Session } from './session.ts'

export type { MainLogin } from './login-record.ts'

export const authPost = createAuthPost(systemFetch)

let session: Session | undefined

/** Made on first use: the user-data folder depends on the profile, and the secret store needs a ready app. */
export function getSession(): Session {
  session ??= createSession(
    app.getPath('userData'),
    platformSecretStore(safeStorage, process.platform),
    authPost,
    systemClock,
  )
  return session
}

export const mainLogin = (): Promise<MainLogin> => getSession().login.mainLogin()

export async function currentUserId(): Promise<string | null> {
  const login = await mainLogin()
  return login.kind === 'account' ? login.userId : null
}

export const hasUnwrittenSecrets = (): boolean => session?.isBusy() ?? false

/** Quitting waits for this, so that the last save or a sign-out reaches the disk. */
export async function secretsSettled(): Promise<void> {
  await session?.settled()
}
