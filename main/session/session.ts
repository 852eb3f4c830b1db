import type { Clock } from '../../shared/clock.ts'
import { type AuthPost, createPostLogout } from './auth-post.ts'
import { createDeviceKey, type DeviceKey } from './device-key.ts'
import { Login } from './login.ts'
import { createOutboxFiles, type OutboxFiles } from './outbox-files.ts'
import type { SecretStore } from './secret-store.ts'
import { createSignOutQueues, type SignOutQueues } from './sign-out-queues.ts'

/** Everything that this device keeps for the person who is signed in. */
export interface Session {
  login: Login
  signOuts: SignOutQueues
  outboxes: OutboxFiles
  deviceKey: DeviceKey
  /** Whether `settled` has anything to wait for. */
  isBusy(): boolean
  /** Waits until all that was asked for is on disk. Never waits for a server. */
  settled(): Promise<void>
}

export function createSession(folder: string, store: SecretStore, authPost: AuthPost, clock: Clock): Session {
  const signOuts = createSignOutQueues(folder, store, createPostLogout(authPost), clock)
  const login = new Login(folder, store, signOuts)
  const outboxes = createOutboxFiles(folder, store, () => login.owner())
  const deviceKey = createDeviceKey(folder, store, () => login.isRemembered())

  async function settled() {
    // The login first: a change of it gives work to the others.
    await login.settled()
    await Promise.all([signOuts.kept.settled(), outboxes.settled(), deviceKey.settled()])
  }

  const isBusy = () => [login, signOuts.kept, outboxes, deviceKey].some((part) => part.isBusy())

  return { login, signOuts, outboxes, deviceKey, isBusy, settled }
}
