// The vault's verbs as sealing and opening need them. A verb that fails counts as its empty answer.
import type { HkContext, SecretMessageContext } from '../../../../bridge/secret-records.ts'
import { b64Bytes } from '../../../../shared/secret/bytes.ts'
import { KEY_BYTES } from '../../../../shared/secret/limits.ts'
import type { KeySources } from '../../../../shared/secret/message/find-key.ts'
import type { OpenContext } from '../../../../shared/secret/message/open-message.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { DmHost } from './core.ts'

/**
 * A type-only import vanishes at run time, so the module itself loads at the first
 * `loadCryptography`.
 */
type Cryptography = typeof import('./cryptography.ts')

let cryptography: Cryptography | undefined

export async function loadCryptography(): Promise<Cryptography> {
  // Calls that overlap before the first load ends each run the import, but the module loader gives
  // them the same module.
  cryptography ??= await import('./cryptography.ts')
  return cryptography
}

export const askMessageContext = (host: DmHost, userId: string, peerId: string) =>
  guardedAnswer('reading a secret thread’s pins', () => host.messageContext(userId, peerId))

export const askHkContext = (host: DmHost, userId: string) =>
  guardedAnswer('listing the history keys', () => host.hkContext(userId))

const contentKey = async (unwrap: () => Promise<string | null>) =>
  b64Bytes(await guardedAnswer('opening a message key', unwrap), KEY_BYTES)

/**
 * Without history keys, `hk` is left out and only the wrap for this device can give a key. Both
 * unwraps ask the vault and decode its text with `KEY_BYTES` as the length.
 */
function keySources(host: DmHost, userId: string, hks: HkContext | null): Omit<KeySources, 'mySdId'> {
  const unwrap: KeySources['unwrap'] = (ask) => contentKey(() => host.openMessageKey(userId, ask))
  if (!hks) return { unwrap }
  const [held, listed] = [new Set(hks.held), new Set(hks.listed)]
  return { unwrap, hk: { held, listed, unwrap: (ask) => contentKey(() => host.openMessageHkKey(userId, ask)) } }
}

/** What the openings of all rows of one thread share. */
export type ThreadContext = Omit<OpenContext, 'rowAt'>

/**
 * `rowAt` differs by row, so the caller adds it for each opening. The rest can be built once per
 * thread, but it holds the pins and key lists as they were then: after a change of either, build
 * it anew.
 */
export const threadContext = (
  host: DmHost,
  parties: Pick<OpenContext, 'myUserId' | 'peerId'>,
  { sdId, own, peer }: SecretMessageContext,
  hks: HkContext | null,
): ThreadContext => ({ ...parties, mySdId: sdId, pins: { own, peer }, ...keySources(host, parties.myUserId, hks) })
