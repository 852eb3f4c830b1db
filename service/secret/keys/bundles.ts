// Bundles hold older history keys under a newer one. Those under a replaced key are retained until every listed device
// has said that it holds what is in them.
import type { ClientFrameOf, RosterKeys, SecretCursor } from '../../../shared/frames/index.ts'
import { isHkBundleShape } from '../../../shared/secret/history/bundle.ts'
import type { EvictedBundle, ServedBundle } from '../../../shared/secret/history/types.ts'
import { SECRET_HK_RETAINED_MAX } from '../../../shared/secret/limits.ts'
import { id, optional, text } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import type { Frozen } from '../../store/frozen.ts'
import { groupIndex } from '../../store/indexes.ts'
import { storedTable } from '../../store/table.ts'
import { cursor, ids } from '../checks.ts'
import { claimOf } from '../devices.ts'
import { type Head, headOf, hkIdIn } from '../identities.ts'
import { notify } from '../notices.ts'
import { secretChatsOn } from '../switches.ts'

const BUNDLES_PER_PAGE = 3 // the largest is a quarter of a frame
/**
 * Eviction records stay after their bundles are gone, so this caps how far an account's shelf can
 * grow.
 */
const EVICTED_KEPT = 256

type Bundle = ServedBundle & { userId: string; hkId: string }

/**
 * One row per account. It holds only key ids and acknowledgements, while the bundles lie in their
 * own table, so an entry dropped here needs a `discard` as well.
 */
type Shelf = Frozen<{
  /** Oldest first. */
  retained: { hkId: string; ackedBy: string[] }[]
  /** `missedBy`: the devices that had not acknowledged it. */
  evicted: (EvictedBundle & { missedBy: string[] })[]
}>

const EMPTY_SHELF: Shelf = { retained: [], evicted: [] }

const bundles = storedTable<Bundle>('secret-hk-bundles')
const shelves = storedTable<Shelf>('secret-hk-shelves')
/**
 * The group key must be spelled as in `bundlesUnder`, or lookups find nothing.
 */
const bundlesByKey = groupIndex(bundles, ({ userId, hkId }) => `${userId}:${hkId}`)

/**
 * The maker is part of the key: a device has one bundle under a history key, and storing another
 * replaces it without touching those of other devices.
 */
const keyOf = ({ userId, hkId, madeBySdId }: Omit<Bundle, 'bundle' | 'fromPublish'>) =>
  `${userId}:${hkId}:${madeBySdId}`
const bundlesUnder = (ctx: Context, userId: string, hkId: string) => bundlesByKey(ctx, `${userId}:${hkId}`)
const shelfOf = (ctx: Context, userId: string) => shelves(ctx).get(userId) ?? EMPTY_SHELF

function discard(ctx: Context, userId: string, hkId: string) {
  for (const bundle of bundlesUnder(ctx, userId, hkId)) bundles(ctx).delete(keyOf(bundle))
}

/**
 * Ids that are not on the shelf are ignored, and the set keeps a repeated acknowledgement from
 * listing a device twice. Returns a new shelf; the caller has to store it, which `tidy` does.
 */
const acknowledged = (shelf: Shelf, sdId: string, hkIds: readonly string[] = []): Shelf => ({
  ...shelf,
  retained: shelf.retained.map(({ hkId, ackedBy }) => ({
    hkId,
    ackedBy: hkIds.includes(hkId) ? [...new Set([...ackedBy, sdId])] : ackedBy,
  })),
})

/** Stores the shelf without what nobody needs, and without the oldest beyond the limit. */
function tidy(ctx: Context, { userId, devices }: Head, shelf: Shelf) {
  // Counts only devices of the given head. With devices A and B and `ackedBy` [A], B is lacking;
  // once B leaves the roster nobody is, and the entry can go. A newly listed device is lacking
  // until it acknowledges.
  const lacking = (ackedBy: readonly string[]) =>
    devices.map(({ sdId }) => sdId).filter((sdId) => !ackedBy.includes(sdId))
  // With no device left, a restore may still need them all.
  const needed = shelf.retained.filter(({ ackedBy }) => devices.length === 0 || lacking(ackedBy).length > 0)
  // Entries are oldest first, so the tail is the newest. With a limit of 2 and k1, k2, k3 still
  // needed, k2 and k3 stay and k1 is evicted.
  const retained = needed.slice(-SECRET_HK_RETAINED_MAX)
  // Has to run before the discards below, because the makers are read from the bundles themselves.
  // An evicted key gives one record per maker; a key that all listed devices acknowledged gives
  // none.
  const evicted = needed.slice(0, -SECRET_HK_RETAINED_MAX).flatMap(({ hkId, ackedBy }) =>
    bundlesUnder(ctx, userId, hkId).map(({ madeBySdId }) => ({
      hkId,
      makerSdId: madeBySdId,
      missedBy: lacking(ackedBy),
    })),
  )
  // Compares by identity, which works because `filter` and `slice` pass on the same entry objects.
  // This removes the bundles of acknowledged and evicted entries alike.
  for (const entry of shelf.retained) if (!retained.includes(entry)) discard(ctx, userId, entry.hkId)
  shelves(ctx).set(userId, { retained, evicted: [...shelf.evicted, ...evicted].slice(-EVICTED_KEPT) })
}

/** `keys` came with the new head, from the device `sdId`. */
export function moveBundles(ctx: Context, before: Head | undefined, head: Head, keys?: RosterKeys & { sdId: string }) {
  const { userId } = head
  const [oldHkId, hkId] = [hkIdIn(before), hkIdIn(head)]
  const shelf = shelfOf(ctx, userId)
  // A key is retired only if the head really changed it and bundles lie under it; otherwise the
  // shelf would gain an entry with nothing to serve.
  const retires = oldHkId !== undefined && oldHkId !== hkId && bundlesUnder(ctx, userId, oldHkId).length > 0
  // Appended last to keep the order oldest first. It starts without acknowledgements, but the
  // publisher may acknowledge it in the same frame, since those are applied to `moved`.
  const moved = { ...shelf, retained: retires ? [...shelf.retained, { hkId: oldHkId, ackedBy: [] }] : shelf.retained }

  // A first head that came without keys drops the shelf with its eviction records. The loop goes
  // over `moved`, not `shelf`, so that bundles under the key replaced just now go too.
  const startsFresh = head.epoch === 1 && !keys
  if (startsFresh) {
    for (const entry of moved.retained) discard(ctx, userId, entry.hkId)
    return shelves(ctx).delete(userId)
  }
  // A bundle is stored only together with a new history key. The shelf is tidied even so, because
  // a changed device list alone can make entries unneeded.
  if (!keys?.hkBundle || !hkId || hkId === oldHkId) return tidy(ctx, head, moved)
  const bundle = { userId, hkId, madeBySdId: keys.sdId, bundle: keys.hkBundle, fromPublish: true }
  bundles(ctx).set(keyOf(bundle), bundle)
  tidy(ctx, head, acknowledged(moved, keys.sdId, keys.openedRetained))
}

/** Also to a connection without a claim: a restore reads the bundles before its device is listed. */
function sendRetained(ctx: Context, caller: Caller) {
  const { userId } = caller
  const sdId = claimOf(caller) ?? ''
  const { retained, evicted } = shelfOf(ctx, userId)
  caller.send({
    type: 'secret-hk-retained',
    retained: retained.map(({ hkId, ackedBy }) => ({
      hkId,
      makers: bundlesUnder(ctx, userId, hkId).map(({ madeBySdId }) => madeBySdId),
      ackedByYou: ackedBy.includes(sdId),
    })),
    evicted: evicted
      .filter(({ missedBy }) => missedBy.includes(sdId))
      .map(({ hkId, makerSdId }) => ({ hkId, makerSdId })),
  })
}

/**
 * Pages by offset. With 7 bundles the pages start at 0, 3 and 6, and the last has no cursor, since
 * 9 is not below 7.
 */
function sendBundles(
  ctx: Context,
  { userId, send }: Caller,
  { hkId, cursor }: { hkId: string; cursor?: SecretCursor },
) {
  const all = bundlesUnder(ctx, userId, hkId)
  const refuse = (reason: string) => send({ type: 'secret-hk-bundles-refused', hkId, reason })
  if (!secretChatsOn(ctx)) return refuse('disabled')
  // The current key may have no bundles yet and then gets an empty page. Any other key without
  // bundles is stale: discarded, or not known here.
  if (all.length === 0 && hkId !== hkIdIn(headOf(ctx, userId))) return refuse('stale')
  // The shared cursor type is wider than a number; anything else starts at the first page.
  const start = typeof cursor === 'number' ? cursor : 0
  const end = start + BUNDLES_PER_PAGE
  const page = all.slice(start, end).map(({ madeBySdId, bundle, fromPublish }) => ({ madeBySdId, bundle, fromPublish }))
  send({ type: 'secret-hk-bundles', hkId, bundles: page, cursor: end < all.length ? end : undefined })
}

/**
 * Returns silently when something doesn't hold; the frame handler answers the same either way.
 * Only a claimed device may store, and only under the account's current history key.
 */
function put(ctx: Context, caller: Caller, frame: Omit<ClientFrameOf<'secret-hk-bundle-put'>, 'type'>) {
  const { hkId, bundle, openedRetained } = frame
  const { userId } = caller
  const [head, sdId] = [headOf(ctx, userId), claimOf(caller)]
  if (!head || !sdId || !secretChatsOn(ctx) || hkId !== hkIdIn(head)) return
  if (bundle !== undefined) {
    // A malformed bundle ends the whole put, so acknowledgements in the same frame are not applied
    // either.
    if (!isHkBundleShape(bundle)) return
    const place = { userId, hkId, madeBySdId: sdId }
    // The others look for the publisher's bundle, also after it was renewed.
    const fromPublish = bundles(ctx).get(keyOf(place))?.fromPublish ?? false
    bundles(ctx).set(keyOf(place), { ...place, bundle, fromPublish })
    notify(ctx, userId, { kind: 'hk-bundle' }, caller)
  }
  // Works without a bundle too: a device may send the frame only to acknowledge. If its
  // acknowledgement was the last one lacking, `tidy` discards the bundles at once.
  if (openedRetained) tidy(ctx, head, acknowledged(shelfOf(ctx, userId), sdId, openedRetained))
}

export const BUNDLE_FRAMES = [
  on('secret-hk-retained-req', {}, sendRetained),
  on('secret-hk-bundles-req', { hkId: id, cursor }, sendBundles),
  on('secret-hk-bundle-put', { hkId: id, bundle: optional(text), openedRetained: ids }, (ctx, caller, frame) => {
    put(ctx, caller, frame)
    // The client reads its bundle back to see whether it was stored.
    caller.send({ type: 'secret-hk-bundle-put-result', hkId: frame.hkId })
  }),
]
