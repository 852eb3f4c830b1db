// The history keys that one device holds, and the rules by which it takes more from bundles. No rule here removes a key.

import { b64u, fromB64 } from '../bytes.ts'
import { hkFromSecret } from '../keys.ts'
import { KEY_BYTES, SECRET_HK_ACKS_MAX, SECRET_HK_BUNDLE_KEYS_MAX } from '../limits.ts'
import { bundleDigest, entryDerives, type HkEntry, openHkBundleEntries } from './bundle.ts'
import type { HistoryKeyRing, HkListing, RetainedListing, ServedBundle } from './types.ts'

export const emptyRing = (): HistoryKeyRing => ({
  current: null,
  cache: {},
  opened: {},
  tried: {},
  judgedPublisher: [],
  acked: [],
})

/** The id may come from the server, so inherited names such as "constructor" must not count. */
export const holds = (ring: HistoryKeyRing, hkId: string): boolean =>
  ring.current?.hkId === hkId || Object.hasOwn(ring.cache, hkId)

const decodeSecret = (sk: string | undefined) => fromB64(sk, KEY_BYTES, 'hkSk')

/**
 * Asks `holds` first, so an inherited name never reaches the lookup in `cache`.
 */
export function heldHk(ring: HistoryKeyRing, hkId: string): Uint8Array | null {
  if (!holds(ring, hkId)) return null
  return decodeSecret(ring.current?.hkId === hkId ? ring.current.sk : ring.cache[hkId])
}

const withCurrent = ({ cache, current }: HistoryKeyRing) => (current ? { ...cache, [current.hkId]: current.sk } : cache)

export const heldHks = (ring: HistoryKeyRing): Map<string, Uint8Array> =>
  new Map(Object.entries(withCurrent(ring)).map(([hkId, sk]) => [hkId, decodeSecret(sk)]))

/**
 * Keeps each key in one place: the former current key moves to the cache, and the new one leaves
 * it. With A current and B cached, setting B gives B current and A cached. Setting A again changes
 * nothing.
 */
export function setCurrent(ring: HistoryKeyRing, secret: Uint8Array): HistoryKeyRing {
  const { hkId } = hkFromSecret(secret)
  const { [hkId]: _moved, ...cache } = withCurrent(ring)
  return { ...ring, cache, current: { hkId, sk: b64u(secret) } }
}

/** Trusts the id that it is given. */
export const addCached = (ring: HistoryKeyRing, { hkId, sk }: HkEntry): HistoryKeyRing =>
  holds(ring, hkId) ? ring : { ...ring, cache: { ...ring.cache, [hkId]: b64u(sk) } }

/**
 * Takes a key only if the listing places it before the key that the bundle is sealed under. With
 * the order A, B, C, a bundle under B may bring A, but C from it is junk (place 2 is not below 1).
 * An unlisted D is junk if the listing is complete and has to wait if it is not.
 */
function judgeEntry(
  ring: HistoryKeyRing,
  entry: HkEntry,
  bundleHkId: string,
  { order, complete }: HkListing,
): 'held' | 'accepted' | 'not-yet' | 'junk' {
  if (holds(ring, entry.hkId)) return 'held'
  const place = order.indexOf(entry.hkId)
  if (place < 0) return complete ? 'junk' : 'not-yet'
  const bundlePlace = order.indexOf(bundleHkId)
  // If the bundle's own key isn't in the listing, there is no place to compare with, and this test
  // is passed over.
  if (bundlePlace >= 0 && place >= bundlePlace) return 'junk'
  return entryDerives(entry) ? 'accepted' : 'junk'
}

/**
 * A bundle that doesn't open counts as one without entries. `openBundles` then records it with
 * nothing waiting, so it isn't tried again.
 */
function entriesOf({ bundle, madeBySdId }: ServedBundle, userId: string, secret: Uint8Array): HkEntry[] {
  const opened = openHkBundleEntries(bundle, userId, secret, madeBySdId)
  return opened.ok ? opened.entries : []
}

/**
 * A bundle is judged once, and again only if entries had to wait and the listing has changed
 * since. If it was judged at length 5, it is skipped while the length is 5 and the completeness is
 * the same, and judged again at length 6.
 */
const needsJudging = (before: HistoryKeyRing['opened'][string] | undefined, { order, complete }: HkListing) =>
  !before || (before.notYet && (before.complete !== complete || before.at !== order.length))

export function openBundles(
  ring: HistoryKeyRing,
  userId: string,
  hkId: string,
  served: readonly ServedBundle[],
  listing: HkListing,
): { ring: HistoryKeyRing; accepted: string[]; notYet: boolean; allTried: boolean } {
  const secret = heldHk(ring, hkId)
  // Nothing is recorded under `tried` here, so `ackable` can't take the key for one whose bundles
  // were tried.
  if (!secret) return { ring, accepted: [], notYet: false, allTried: false }
  // Copied once and filled in place: a bundle may bring two thousand keys.
  const next = { ...ring, cache: { ...ring.cache }, opened: { ...ring.opened } }
  const accepted: string[] = []
  const digests: string[] = []
  for (const bundle of served) {
    const digest = bundleDigest(bundle.bundle)
    // Noted before the skip below, so `tried` names every served bundle, also those judged in an
    // earlier call.
    digests.push(digest)
    if (!needsJudging(next.opened[digest], listing)) continue
    const judged = { notYet: false, at: listing.order.length, complete: listing.complete }
    for (const entry of entriesOf(bundle, userId, secret)) {
      // Judged against `next`, which already has the keys accepted in this call, so a key that two
      // bundles bring is accepted once.
      const verdict = judgeEntry(next, entry, hkId, listing)
      judged.notYet ||= verdict === 'not-yet'
      if (verdict !== 'accepted') continue
      next.cache[entry.hkId] = b64u(entry.sk)
      accepted.push(entry.hkId)
    }
    next.opened[digest] = judged
  }
  // Looks at all served bundles, so one that was skipped now but still has waiting entries counts
  // too.
  const notYet = digests.some((digest) => next.opened[digest]?.notYet)
  return { ring: { ...next, tried: { ...ring.tried, [hkId]: { digests, notYet } } }, accepted, notYet, allTried: true }
}

/** The held keys that are older than the head, newest first. */
export function wouldCarry(ring: HistoryKeyRing, headHkId: string, { order }: HkListing): HkEntry[] {
  // If the head isn't listed, every listed key that is held counts as older.
  const headPlace = order.indexOf(headHkId)
  const older = headPlace < 0 ? order : order.slice(0, headPlace)
  const held = older.toReversed().flatMap((hkId) => {
    const sk = heldHk(ring, hkId)
    return sk ? [{ hkId, sk }] : []
  })
  // The newest come first, so if more than 2048 are held, the oldest are left out.
  return held.slice(0, SECRET_HK_BUNDLE_KEYS_MAX)
}

/**
 * Null means that the bundle didn't open, an empty set that it opened and carries nothing.
 */
export function bundleCarries(
  bundle: string,
  userId: string,
  headSecret: Uint8Array,
  makerSdId: string,
): Set<string> | null {
  const opened = openHkBundleEntries(bundle, userId, headSecret, makerSdId)
  return opened.ok ? new Set(opened.entries.map(({ hkId }) => hkId)) : null
}

export function ownBundleCurrent(
  ring: HistoryKeyRing,
  userId: string,
  mySdId: string,
  headHkId: string,
  served: readonly ServedBundle[],
  listing: HkListing,
): boolean {
  const owed = wouldCarry(ring, headHkId, listing)
  if (owed.length === 0) return true
  const headSecret = heldHk(ring, headHkId)
  const own = served.find(({ madeBySdId }) => madeBySdId === mySdId)
  // Falsy if the head isn't held, no own bundle was served or it doesn't open. As `owed` isn't
  // empty here, each of these cases gives false below.
  const carried = headSecret && own && bundleCarries(own.bundle, userId, headSecret, mySdId)
  return owed.every(({ hkId }) => carried?.has(hkId))
}

/** The bundle that came with a rotation must carry the key that was replaced. */
export function publisherBundleOk(
  served: ServedBundle | null | undefined,
  userId: string,
  headSecret: Uint8Array,
  previousHkId: string | null | undefined,
): boolean {
  // Without a previous key there is nothing to carry, so even a missing bundle passes.
  if (!previousHkId) return true
  if (!served) return false
  return bundleCarries(served.bundle, userId, headSecret, served.madeBySdId)?.has(previousHkId) ?? false
}

/** The retained keys whose bundles the server may let go, as far as this device is concerned. */
export function ackable(
  ring: HistoryKeyRing,
  { retained }: RetainedListing,
  ownBundleOk: boolean,
  openedThisPass: ReadonlySet<string>,
): string[] {
  // The older keys must be in the own bundle on the server before the bundles that brought them
  // may go.
  if (!ownBundleOk) return []
  return retained
    .filter(({ hkId, ackedByYou }) => !ackedByYou && holds(ring, hkId) && openedThisPass.has(hkId))
    .map(({ hkId }) => hkId)
    .filter((hkId) => ring.tried[hkId]?.notYet === false)
    .slice(0, SECRET_HK_ACKS_MAX)
}
