// The channel keys that this device has opened. Each use checks a key against the check value that the server offers.
import type { MediaLink } from '../sync/link.ts'
import type { OwnKey } from './device-key.ts'

export interface Epoch {
  channelId: string
  epoch: number
}

export type WrappedEpochKey = Epoch & { kcv: string; wrap: string }

/** "bad": it will never open, and the server was told. Null: not now. */
type Opened = Uint8Array | 'bad' | null

export const channelCrypto = () => import('./channel-crypto.ts')

export const epochKeyOf = ({ channelId, epoch }: Epoch): string => `${channelId}:${epoch}`

const matches = async (cmk: Uint8Array, { channelId, epoch, kcv }: Epoch & { kcv: string }) =>
  (await channelCrypto()).cmkMatchesKcv(cmk, channelId, epoch, kcv)

export type EpochKeys = ReturnType<typeof createEpochKeys>

export function createEpochKeys({ send }: MediaLink) {
  const cache = new Map<string, Uint8Array>()
  // Both by epoch and wrap, and for one connection.
  const opening = new Map<string, Promise<Opened>>()
  const reportedBad = new Set<string>()
  // The wrap is part of the name, so another wrap for the same epoch gets its own attempt and its
  // own report.
  const wrapKeyOf = (wrapped: WrappedEpochKey) => `${epochKeyOf(wrapped)}:${wrapped.wrap}`

  async function cached(offered: Epoch & { kcv: string }): Promise<Uint8Array | null> {
    const name = epochKeyOf(offered)
    const cmk = cache.get(name)
    if (!cmk) return null
    if (await matches(cmk, offered)) return cmk
    // The check took time, and another call may have stored a newer key meanwhile; only the key
    // that failed is dropped.
    if (cache.get(name) === cmk) cache.delete(name)
    return null
  }

  function reportBadEpoch(wrapped: WrappedEpochKey): 'bad' {
    const { channelId, epoch } = wrapped
    if (!reportedBad.has(wrapKeyOf(wrapped))) send({ type: 'chan-epoch-bad', channelId, epoch })
    reportedBad.add(wrapKeyOf(wrapped))
    return 'bad'
  }

  async function open(own: OwnKey, wrapped: WrappedEpochKey): Promise<Opened> {
    const { channelId, epoch, wrap } = wrapped
    // A failure counts against the wrap only once the server has confirmed this device's key.
    // Before that it becomes null, and nothing is reported.
    const cmk = await own.host
      .unwrapEpoch(channelId, epoch, own.keyId, wrap)
      .catch(() => (own.isConfirmed() ? ('bad' as const) : null))
    if (!cmk) return null
    const isRight = cmk !== 'bad' && (await matches(cmk, wrapped))
    // Comes after both waits and before any effect, so work from an ended connection neither
    // reports a wrap nor fills the cache.
    if (own.isStale()) return null
    if (!isRight) return reportBadEpoch(wrapped)
    cache.set(epochKeyOf(wrapped), cmk)
    return cmk
  }

  function openOnce(own: OwnKey, wrapped: WrappedEpochKey): Promise<Opened> {
    const key = wrapKeyOf(wrapped)
    // Overlapping calls share one attempt. It removes its own entry when it settles, but leaves a
    // later attempt that took its place after a clear.
    const running: Promise<Opened> =
      opening.get(key) ?? open(own, wrapped).finally(() => opening.get(key) === running && opening.delete(key))
    opening.set(key, running)
    return running
  }

  // The cache is tried first, and the host only when no cached key fits the kcv. A stale `own` can
  // still get a cached key, but starts no opening.
  async function getEpochKey(own: OwnKey, wrapped: WrappedEpochKey): Promise<Opened> {
    try {
      return (await cached(wrapped)) ?? (own.isStale() ? null : await openOnce(own, wrapped))
    } catch {
      return null // the check itself failed, which says nothing about the key
    }
  }

  // Opened keys outlive a reconnect, because `cached` checks them again at each use.
  function onAuthOk() {
    opening.clear()
    reportedBad.clear()
  }

  return {
    cached,
    getEpochKey,
    // Stores without a check, so the caller must know that this is the epoch's accepted key.
    keep: (epoch: Epoch, cmk: Uint8Array) => void cache.set(epochKeyOf(epoch), cmk),
    onAuthOk,
    reset() {
      onAuthOk()
      cache.clear()
    },
  }
}
