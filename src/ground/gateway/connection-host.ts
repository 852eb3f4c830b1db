import type { ChatMessage, ClientFrame, ServerFrame, UserRecord } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import type { GatewayAdapter } from './adapter.ts'
import type { SecretCapabilities } from './hello.ts'
import type { SettingOf } from './revision.ts'

export type SignOutReason = 'expired' | 'revoked' | 'auth-failed'

/** The domain slices, as far as the connection knows them. */
export interface GatewaySyncs {
  handlers: readonly ((frame: ServerFrame) => void)[]
  resets: readonly (() => void)[]
  restoreOutbox(entries: readonly OutboxEntry[]): void
  outboxDropped(entries: readonly OutboxEntry[]): void
  settingOf?: SettingOf
  /** Whether `refusal` says that what the frame asks for is already so. */
  isDone?(frame: ClientFrame, refusal: string): boolean
  /** The message as it is held here, if it is. */
  messageOf?(messageId: string): ChatMessage | undefined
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
