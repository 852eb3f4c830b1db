import type { IceServer } from '../../../shared/frames/index.ts'
import type { OnOutboxDrop, OutboxStore } from './plain-outbox.ts'

/** Everything the connection needs of the program that hosts it. An absent member changes what the hello claims. */
export interface GatewayAdapter {
  /** Null when there is none for this server; fails when it couldn't be read just now. */
  getSessionToken(serverUrl: string): Promise<string | null>
  /** True only when the rotated token is stored as durably as the one it replaces. */
  onSessionToken?(token: string, serverUrl: string): Promise<boolean>
  getAppVersion?(): Promise<string | null>
  getAppBuild?(): string
  getDeviceLabel?(): Promise<string | null>
  getPresence?(): string
  onUpdateAvailable?(version: string): void
  /** The attachment kinds that this host draws. */
  mediaKinds?: readonly string[]
  drawsLongText?: boolean
  joinToken?: string
  stunServers: readonly IceServer[]
  platform: string
  /** Without it the queue lives in memory only. */
  outbox?: OutboxStore & { load(): Promise<readonly unknown[]> }
  /** Called after the slices' `outboxDropped`. */
  onOutboxDrop?: OnOutboxDrop
}
