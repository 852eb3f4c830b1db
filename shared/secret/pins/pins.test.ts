/*
 * Plays roster pages against a pin and checks what the pin becomes, which events come out and
 * whether more pages are needed. The test chains grow from one another and are cut into pages;
 * apply feeds in a single page, while sync keeps going until the pin has settled. The chains and
 * the pin at the top are shared by the tests, so a changed variant is made by spreading into a new
 * object. Later groups cover carrying a pin to another device, re-pinning a red one, reading
 * damaged storage and the size limits.
 */
import { describe, expect, test } from 'vitest'
import { b64u } from '../bytes.ts'
import {
  appendRoster,
  extendChain,
  headV2,
  linkChains,
  linkedReset,
  makeDevice,
  makeHk,
  startChain,
  type TestChain,
  upgradeChain,
} from '../testing.ts'
import { applyRosterPage } from './apply.ts'
import { carryPin } from './carried.ts'
import { heldRosterOf, keyOnly, rememberAll } from './held.ts'
import { acceptPinChange, markPinVerified, markSplitView } from './marks.ts'
import { pinAsk, pinHashAt, pinHkListing, pinRosterAt, pinUsable } from './queries.ts'
import { repinChecks, repinWalk } from './repin.ts'
import { carriedBy } from './start.ts'
import { parseStoredPin } from './stored.ts'
import { NOW, pageOf, pinnedAt, sync } from './test-pages.ts'
import type { RosterPage, RosterPin } from './types.ts'
import { advance } from './walk.ts'

const USER = 'u_ben'
const [laptop, phone, tablet] = [makeDevice(), makeDevice('Phone', 'android'), makeDevice('Tablet', 'android')]
const first = startChain(USER, { version: 2, device: laptop })
const second = extendChain(first, { add: [phone] })
const third = extendChain(second, { add: [tablet] })
const fourth = extendChain(third, { remove: [phone] })
/**
 * Grows from the same second roster as third, so the same AIK has signed two different rosters for
 * epoch 3. That is the fork which the tests below serve to a pin at third.
 */
const otherThird = extendChain(second, { rotate: true })
const unlinked = startChain(USER, { version: 2 })
/**
 * Tablet is left out on purpose. Later tests find it as dropped on the side walk, and as removed
 * in the roster held for the old AIK.
 */
const linked = linkedReset(third, [laptop, phone])
const pin = pinnedAt(third)

const longer = (chain: TestChain, by: number): TestChain => (by === 0 ? chain : longer(extendChain(chain), by - 1))
/**
 * The default stands in only for an omitted base. An explicit null stays null and means that there
 * is no pin yet.
 */
const apply = (page: RosterPage, base: RosterPin | null = pin) => applyRosterPage(base, page, NOW, USER)
const key = (number: number) => b64u(new Uint8Array(32).fill(number))

describe('along one chain', () => {
  test('a first contact is walked from version 1 through its upgrade, and tells what changed', () => {
    const upgraded = upgradeChain(extendChain(startChain(USER, { device: laptop }), { add: [phone] }))
    const recovery = { recPub: makeHk().hkPub, recAuthPub: unlinked.aikPub }
    const chain = extendChain(upgraded, { add: [tablet], remove: [phone], recovery })
    const { pin, events } = sync(null, [chain])
    expect(events.map(({ kind }) => kind)).toEqual(['first', 'added', 'recovery', 'added', 'removed'])
    expect(pin).toMatchObject({ epoch: 4, v2: { since: 3 }, removed: [{ sdId: phone.sdId, removedEpoch: 4 }] })
    expect(pinUsable(pin)).toBe(true)
    expect(pinHkListing(pin)).toEqual({ order: chain.hks.map(({ hkId }) => hkId), complete: true })
    // Epoch 2 was still version 1, so no hash is kept for it; epoch 3 is the upgrade; epoch 5 lies
    // past the head.
    expect([2, 3, 5].map((epoch) => pinHashAt(pin, pin.aikPub, epoch))).toEqual([null, upgraded.current.hash, null])
    // The history key at epoch 4 reports hkEpoch 4 and not 3, because pinRosterAt looks for the
    // first log entry with the same key, and the roster that removed the phone listed a new one.
    expect([2, 3, 4].map((epoch) => pinRosterAt(pin, pin.aikPub, epoch)?.hk?.hkEpoch)).toEqual([undefined, 3, 4])
    expect(apply(pageOf([chain], pinAsk(pin)), pin)).toEqual({ pin, events: [], needMore: false })
  })

  test('a contact who is 40 rosters ahead is partial on the way, and whole at the end', () => {
    const far = longer(third, 40)
    const page = pageOf([far], pinAsk(pin))
    const part = apply(page)
    expect([part.needMore, part.ask, pinUsable(part.pin)]).toEqual([true, undefined, false])
    // Served a second time, the page holds nothing beyond the head that the partial pin has
    // reached. That counts as a missing chain, not as progress.
    expect(apply(page, part.pin).pin?.tampered?.reason).toBe('no-chain')
    expect(sync(pin, [far])).toMatchObject({ pages: 3, pin: pinnedAt(far) })
  })

  const next = pageOf([fourth], pinAsk(pin))
  const sameHk = { ...headV2(unlinked).roster, hk: headV2(first).roster.hk }
  // The last column is given only where the pinned AIK itself signed the fork. Served from the
  // start, the page of otherThird contains its signed epoch 3. Asked for since epoch 3, it has no
  // entry to show and only names another hash, so the pin turns red without being marked as
  // forked.
  test.each<[string, RosterPage, string, true?]>([
    ['another account', { ...next, userId: 'u_eve' }, 'bad-chain'],
    ['17 entries', { ...next, entries: Array(17).fill(fourth.entries[0]) }, 'bad-chain'],
    ['an empty link', { ...next, links: [{ fromAikPub: key(1), toAikPub: key(2), link: '' }] }, 'bad-chain'],
    ['no identity', { ...next, current: null }, 'no-identity'],
    ['an older head', pageOf([second]), 'rollback'],
    ['a signed fork', pageOf([otherThird]), 'fork', true],
    ['a signed fork below a newer head', pageOf([extendChain(otherThird)]), 'fork', true],
    ['a fork that is only claimed', pageOf([otherThird], pinAsk(pin)), 'fork'],
    ['a walk to another hash', { ...next, current: { ...fourth.current, hash: key(1) } }, 'fork'],
    ['a newer head without entries', { ...next, entries: [] }, 'no-chain'],
    ['a last page below the head', { ...next, current: { ...fourth.current, epoch: 5 } }, 'no-chain'],
    ['a walk past the head', { ...pageOf([extendChain(fourth)]), current: fourth.current }, 'bad-chain'],
    ['a gap', pageOf([extendChain(fourth)], { aikPub: third.aikPub, sinceEpoch: 4 }), 'bad-chain'],
    ['a removed device that returns', pageOf([extendChain(fourth, { add: [phone] })]), 'bad-chain'],
    ['a foreign entry', { ...next, entries: [...unlinked.entries, ...next.entries] }, 'bad-chain'],
    ['a start of another AIK', { ...pageOf([unlinked]), current: linked.current }, 'bad-chain'],
    ['a history key that returns', pageOf([appendRoster({ ...unlinked, entries: [] }, sameHk)]), 'bad-chain'],
    ['a linked start from an earlier head', pageOf([linkedReset(second)]), 'rollback'],
  ])('%s turns the pin red', (_, page, reason, forked) => {
    const result = apply(page)
    expect(result).toMatchObject({
      pin: { tampered: { reason } },
      events: [{ kind: 'tampered', reason }],
      needMore: false,
    })
    // An exact comparison, so rows without the last column also prove that forked is absent;
    // toMatchObject above would let an extra mark pass.
    expect(result.pin?.forked).toBe(forked)
  })

  test('a red pin walks on and keeps its first reason, also across a change of AIK', () => {
    const red = markSplitView(pin, 5)
    expect(sync(red, [fourth])).toMatchObject({
      pin: { epoch: 4, tampered: red.tampered },
      events: [{ kind: 'removed' }],
    })
    // An older head would be a rollback for a pin in good order. Here the split-view reason and
    // its time, 5, have to survive.
    expect(apply(pageOf([second]), red).pin?.tampered).toEqual(red.tampered)
    expect(sync(red, [third, linked]).pin).toMatchObject({ aikPub: linked.aikPub, tampered: red.tampered })
  })

  test('without a pin, nothing is pinned from a page that is no start', () => {
    expect(apply(next, null)).toMatchObject({ pin: null, events: [{ kind: 'tampered', reason: 'bad-chain' }] })
    // With no pin there is nothing to contradict, so a missing identity is an ordinary event. The
    // same page against an existing pin turns it red, as in the table above.
    expect(apply({ ...next, current: null }, null)).toMatchObject({ pin: null, events: [{ kind: 'no-identity' }] })
  })
})

describe('a change of AIK', () => {
  test('changes count from the AIK last accepted, and there is no way back', () => {
    const once = sync(markPinVerified(pin, true), [third, unlinked]).pin
    const again = linkChains(unlinked, startChain(USER))
    const twice = sync(once, [third, unlinked, again]).pin
    // The pin has moved twice, yet the change still starts at third, the AIK last accepted.
    // Likewise wasVerified remains true, although the first move had already cleared verified.
    expect(twice.pendingChange).toMatchObject({ fromAikPub: third.aikPub, linked: false, wasVerified: true })
    expect(twice.heldAiks.map(({ aikPub }) => aikPub)).toEqual([third.aikPub, unlinked.aikPub])
    expect([twice.verified, pinUsable(twice), pinUsable(acceptPinChange(twice))]).toEqual([false, false, true])
    // Accepting drops only pendingChange. The AIKs in heldAiks stay known as left, so a return to
    // third is a rollback.
    expect(apply(pageOf([third]), acceptPinChange(twice)).pin?.tampered?.reason).toBe('rollback')
  })

  test('the own pin never moves quietly, and closes the chain by the devices that were carried', () => {
    const own = sync(pin, [third, linked], { quiet: false }).pin
    expect(own).toMatchObject({ pendingChange: { linked: true }, heldRosters: [{ closedByLink: true }] })
    expect(carriedBy(pageOf([linked]))).toEqual(new Set([laptop.sdId, phone.sdId]))
    expect(carriedBy(pageOf([third])).size).toBe(0)
    // This start names the head at epoch 4, which a pin at epoch 3 has never seen. From this page
    // alone the link can't be confirmed, so it is not called linked.
    expect(apply(pageOf([linkedReset(fourth)])).pin?.pendingChange?.linked).toBe(false)
  })

  test('a contact’s pin follows two vouched hops without asking', () => {
    // With 17 more rosters the chain has 18, too many for one page, so the side walk must keep its
    // state from page to page.
    const between = longer(linked, 17)
    const last = longer(linkedReset(between), 17)
    const { pin: moved, events } = sync(markPinVerified(pin, true), [third, between, last])
    expect(moved).toMatchObject({
      aikPub: last.aikPub,
      epoch: 18,
      verified: false,
      vouched: { fromAikPub: third.aikPub },
    })
    expect(moved.heldAiks.map(({ epoch }) => epoch)).toEqual([3, 18])
    const removedAt = moved.heldRosters?.[0]?.devices.map(({ sdId, removedEpoch }) => [sdId, removedEpoch])
    // Zero stands for a device still listed when the AIK was left. Tablet was not carried on, so
    // it counts as removed at 4, one past the head at epoch 3.
    expect(Object.fromEntries(removedAt ?? [])).toEqual({ [laptop.sdId]: 0, [phone.sdId]: 0, [tablet.sdId]: 4 })
    expect(events).toEqual([{ kind: 'reset', fromAikPub: third.aikPub, linked: true, quiet: true }])
    // The listing is incomplete because the chain now pinned began with a linked start, and
    // pinHkListing calls only an unlinked start complete.
    expect([pinUsable(moved), moved.side, pinHkListing(moved).complete]).toEqual([true, undefined, false])
    expect(pinRosterAt(moved, last.aikPub, 1)?.linkedStart).toBe(true)
  })

  test('a start that names a later head has that head fetched first, or waits', () => {
    const chains = [fourth, linkedReset(fourth)]
    // Empties the pages that name a chain, up to the given number, as a service would that holds
    // rosters back.
    const withheld = (upTo: number) => (page: RosterPage, number: number) =>
      page.chainAikPub && number <= upTo ? { ...page, entries: [] } : page
    expect(sync(pin, chains, { alter: withheld(1) })).toMatchObject({ pages: 4, pin: { vouched: {} } })
    const waiting = sync(pin, chains, { alter: withheld(9) }).pin
    // While it waits, the pin stays on the old AIK and remains usable, since pinUsable does not
    // look at the side walk.
    expect([waiting.aikPub, pinUsable(waiting)]).toEqual([third.aikPub, true])
    expect(sync(waiting, chains).pin.vouched).toBeDefined()
    // The head of second is one that the pin has already walked past, so this is a rollback and
    // not a reason to wait.
    expect(sync(pin, [third, linkedReset(second)]).pin.tampered?.reason).toBe('rollback')
  })

  const honest = linkedReset(linked)
  // The signature is a real one, but it belongs to the first hop and so can't vouch for the
  // second.
  const forged = { ...honest, link: { ...honest.link, linkSig: linked.link.linkSig } }

  test.each([
    ['a link that does not verify', [third, { ...linked, link: { ...linked.link, linkSig: honest.link.linkSig } }]],
    ['a linked version-1 start', [third, linkChains(third, startChain(USER))]],
    ['a forged second hop, after one restart', [third, linked, forged]],
  ])('%s reaches the person as a change to accept', (_, chains) => {
    const { pin: changed } = sync(pin, chains)
    expect(changed).toMatchObject({ aikPub: chains.at(-1)?.aikPub, pendingChange: { fromAikPub: third.aikPub } })
    // A failed link proves nothing against the pinned AIK. The pin is therefore not red, but it is
    // not vouched for either, and the person decides.
    expect([changed.vouched, changed.side, changed.tampered]).toEqual([undefined, undefined, undefined])
  })

  test('what a side walk has proven holds, whatever the service says next', () => {
    let ended: RosterPin | null = pin
    // Pages are applied by hand to stop at the moment when the side walk has ended but its one
    // restart is still unused. A full sync would go on and give the side walk up.
    for (let pages = 0; pages < 3; pages++) ended = apply(pageOf([third, linked, forged], pinAsk(ended)), ended).pin
    expect(ended?.side).toMatchObject({ ended: true, dropped: [tablet.sdId], passed: [third.aikPub] })
    expect(parseStoredPin(JSON.stringify(ended), USER, 0)).toEqual(ended)

    expect(sync(ended, [third, linked, honest]).pin.vouched).toBeDefined()
    expect(sync(ended, [third]).pin.tampered?.reason).toBe('rollback')
    // The first hop was proven from the head at epoch 3. If the old chain now reaches epoch 4, the
    // restart contradicts that proof, and the pin turns red.
    expect(sync(ended, [fourth, linked, honest]).pin.tampered?.reason).toBe('bad-chain')
    // Third is now said to lead to a different AIK than the one proven. The new links are refused,
    // the restart is spent, and the empty ask requests a page from the beginning.
    const elsewhere = apply(pageOf([third, linkedReset(third)], pinAsk(ended)), ended)
    expect([elsewhere.ask, elsewhere.pin?.side?.restarted, elsewhere.pin?.side?.ended]).toEqual([{}, true, true])
  })
})

describe('a carried pin', () => {
  const carried = carryPin(markPinVerified(pin, true))

  // The new device has no pin, only the carried one with its floor at epoch 3. The chain is walked
  // afresh and compared there, so a fork shows even when the head served is already at epoch 4.
  test.each<[string, TestChain, object]>([
    ['keeps its trust on its own chain', fourth, { verified: true, epoch: 4 }],
    ['sees an older head', second, { tampered: { reason: 'rollback' } }],
    ['sees a fork at its floor', extendChain(otherThird), { tampered: { reason: 'fork' }, forked: true }],
    ['sees another AIK', unlinked, { pendingChange: { wasVerified: true }, heldAiks: [keyOnly(third.aikPub)] }],
  ])('%s', (_, chain, expected) => expect(sync(null, [chain], { carried }).pin).toMatchObject(expected))

  test('stays red and forked on the new device', () => {
    // The pin passed in has no tampered mark of its own; forked alone is enough to make the new
    // device start out red.
    const forked = carryPin({ ...pin, forked: true })
    expect(sync(null, [third], { carried: forked }).pin).toMatchObject({
      tampered: { reason: 'carried' },
      forked: true,
    })
  })

  test('takes the last eight AIKs that were left, and the newest history-key ids', () => {
    const hkIds = Array.from({ length: 100 }, (_, id) => String(id))
    const full = carryPin({
      ...pin,
      heldAiks: Array.from({ length: 10 }, (_, id) => keyOnly(key(id))),
      pendingChange: { fromAikPub: key(5), linked: true, wasVerified: false, at: 1 },
      side: { links: [], hop: 0, held: [], dropped: [], at: 1, passed: [pin.aikPub, key(20)] },
      heldRosters: [heldRosterOf({ ...pin, hkIds }, new Set(), false)],
    })
    // Key 5 is the AIK of the pending change, so it moves behind 9, and 20 follows from the side
    // walk. The pin's own AIK is skipped. Of these eleven the oldest three, 0 to 2, fall out.
    expect(full.heldAiks).toEqual([3, 4, 6, 7, 8, 9, 5, 20].map(key))
    // Of 100 ids the newest 64 remain, 36 to 99, stored newest first.
    expect(full.heldRosters).toMatchObject([{ hkIds: hkIds.slice(36).reverse(), hkIdsTruncated: true }])
  })
})

describe('a re-pin', () => {
  const red = sync(pin, [otherThird], { alter: () => pageOf([otherThird]) }).pin
  const repin = (chain: TestChain, old = red) => repinWalk(old, pageOf([chain]), NOW, chain.aikPub)

  test('of the same AIK is verified over several pages, and stays known as forked', () => {
    const far = longer(third, 15)
    const { pin: partial, needMore } = repin(far)
    const rest = pageOf([far], pinAsk(partial))
    const fresh = repinWalk(red, rest, NOW, far.aikPub, partial).pin
    expect([needMore, pinUsable(fresh), fresh?.verified, fresh?.forked]).toEqual([true, true, true, true])
    // A page of another chain leaves the pin partial. Without this check it could pass for the end
    // of the walk, so the re-pin is given up.
    expect(repinWalk(red, { ...rest, chainAikPub: key(1) }, NOW, far.aikPub, partial).pin).toBeNull()
  })

  test('onto another AIK holds the old one, and an unreadable pin can be replaced', () => {
    const fresh = repin(unlinked).pin
    expect([pinUsable(fresh), fresh?.forked, fresh?.heldAiks[0]?.epoch]).toEqual([true, undefined, 3])
    expect(pinUsable(repin(third, parseStoredPin('', USER, NOW)).pin)).toBe(true)
  })

  test('never falls behind what the old pin knew', () => {
    const moved = sync(pin, [third, unlinked]).pin
    // In turn: a head older than the old pin's, a fork of it, and an AIK that the account has
    // already left.
    expect([repin(second).pin, repin(otherThird).pin, repin(third, moved).pin]).toEqual([null, null, null])
    expect(repinWalk(red, pageOf([unlinked]), NOW, third.aikPub).pin).toBeNull()
    expect(repinChecks(pinnedAt(fourth), pin)).toBeNull()
  })
})

test.each<object>([
  { userId: 'u_eve' },
  { v: 2 },
  { epoch: -1 },
  { v2: null },
  { hkIds: [1] },
  { devices: {} },
  { side: { links: [], hop: 0, held: [], dropped: [], at: 1 } },
])('a stored pin with %j is red, and its next page is no first contact', (damage) => {
  const stub = parseStoredPin(JSON.stringify({ ...pin, ...damage }), USER, NOW)
  // A first contact would report its first event and give a usable pin. The empty events and the
  // kept reason show that damaged storage does not reset trust.
  expect(sync(stub, [first])).toMatchObject({ pin: { epoch: 1, tampered: { reason: 'unreadable' } }, events: [] })
})

test('a pin stays bounded however long its chain', () => {
  const heldAiks = rememberAll(
    [],
    Array.from({ length: 20 }, (_, id) => keyOnly(key(id))),
    key(0),
  )
  // Sixteen remain: the newest fifteen, 5 to 19, and key 0, which is the oldest but is named as
  // the one to keep.
  expect(heldAiks.map(({ aikPub }) => aikPub)).toEqual([0, ...Array.from({ length: 15 }, (_, id) => id + 5)].map(key))

  const removed = Array.from({ length: 30 }, (_, at) =>
    pin.devices.slice(0, 1).map((one) => ({ ...one, removedEpoch: at })),
  )
  const held = heldRosterOf({ ...pin, removed: removed.flat() }, new Set(), false)
  // Three listed devices and 30 removed ones make 33, one more than fits. The listed ones come
  // first, and the removal at epoch 0 is dropped, so index 3 holds the one at epoch 1.
  expect([held.devices.length, held.devices[3]?.removedEpoch, held.truncated]).toEqual([32, 1, true])

  let old = pinnedAt(first)
  for (let epoch = 2; epoch <= 1001; epoch++) {
    const opened = { ...first.head, version: 1 as const, roster: { ...first.head.roster, epoch } }
    // The key alternates between two values, so it differs from the one before at each step and
    // the log can't merge entries. After 1001 epochs only the first has fallen out.
    old = advance(old, opened, [], { since: 1, hk: { hkPub: key(epoch % 2), hkEpoch: epoch }, recovery: null })
  }
  expect([old.hkIds?.length, old.v2?.log.length, pinHashAt(old, old.aikPub, 1)]).toEqual([1000, 1000, null])
  expect(pinHashAt(old, old.aikPub, 2)).not.toBeNull()
})
