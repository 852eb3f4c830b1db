// End-to-end encrypted chats. Not built yet: there are no controllers, so the service is told of no such ability.

import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'
import type { ByKey } from '../../ground/state/records.ts'
import type { Source } from '../../ground/state/source.ts'

export interface SecretSyncController {
  /** The vault offers every operation of the second version. */
  readonly v2Capable: boolean
  /** Unless `keep`, this device leaves the account's device list and forgets its keys. */
  signOut(keep: boolean): Promise<void>
}

export interface SecretVault {
  /** "none" when this install holds no keys. */
  kind: string
  /** No other device of the account can read its secret chats. */
  sole?: boolean
}

export interface SecretApi {
  state: { enabled: boolean; vault?: SecretVault } | null
  controller: SecretSyncController | null
}

export interface SecretDmController {
  /** `peerAllowsOut` is the peer's last known setting. */
  readonly state: { byPeer: ByKey<{ peerAllowsOut?: boolean }> }
  /** Both sides allow plain copies to leave that chat. */
  forwardOutAllowed(peerId: string): boolean
}

export interface SecretThread {
  /** The friend's user id. */
  id: string
  lastActivityTs: number
  unread: number
}

export interface SecretDmsApi {
  state: { threads?: readonly SecretThread[] } | null
  controller: SecretDmController | null
}

interface SecretDmOptions {
  identity: Source<SecretApi>
  /** `body` is empty when the message opened with warnings. */
  onIncoming(peerId: string, message: { ts: number; body: string }): void
  onReadElsewhere?(peerId: string, upToTs: number): void
}

const NONE = inertSlice({ state: null, controller: null })

export const useSecretSync = (_options: { serverUrl: string | null }): Slice<SecretApi> => NONE
export const useSecretDmSync = (_options: SecretDmOptions): Slice<SecretDmsApi> => NONE

export const SecretContext = domainContext<SecretApi>('useSecretApi')
export const useSecretApi = selectorHook(SecretContext)

export const SecretDmsContext = domainContext<SecretDmsApi>('useSecretDmsApi')
export const useSecretDmsApi = selectorHook(SecretDmsContext)

export const useSecretThreads = () => useSecretDmsApi(({ state }) => state?.threads ?? null)
