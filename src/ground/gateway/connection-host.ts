import type { ServerFrame, UserRecord } from '../../../shared/frames/index.ts'
import type { GatewayAdapter } from './adapter.ts'
import type { SecretCapabilities } from './hello.ts'
import type { Slice } from './slice.ts'

export type SignOutReason = 'expired' | 'revoked' | 'auth-failed'

/** The domain slices as one. */
export interface GatewaySyncs extends Omit<Slice<unknown>, 'api' | 'handle' | 'reset'> {
  handlers: readonly ((frame: ServerFrame) => void)[]
  resets: readonly (() => void)[]
  secretCapabilities(): SecretCapabilities
}

/** Read at the moment it is needed, so that a new callback never starts a new connection. */
export interface ConnectionHost {
  adapter: GatewayAdapter
  syncs: GatewaySyncs
  /** Whether the page shows someone as signed in. Then a missing token is a lost login, not a first start. */
  signedIn: boolean
  onAuth(self: UserRecord | null, reason?: SignOutReason): void
  /** The connection was lost just after the person did this, such as "added a group". Nobody knows if it was saved. */
  onUnconfirmed?(what: string): void
}
