/*
 * Tests key seals, history bundles and the ring of held keys, then drives a whole ring pass
 * against a server played in memory. The seal tests start from one linked reset and change either
 * what is sealed or the roster it is judged by. The ring and pass tests share four keys, a listing
 * and a starting ring, so the functions under test must return new rings and leave that one alone.
 * Some seals are put together by hand, to reach contents that the sealing functions refuse or
 * never write.
 */
import { describe, expect, test } from 'vitest'
import { b64UrlToBytes } from '../../base64url.ts'
import { b64u, concat, lp, u8, u16be, u32be } from '../bytes.ts'
import { CTX_HKBUNDLE_AAD, CTX_HKBUNDLE_INFO, CTX_KEYSEAL_AAD, CTX_KEYSEAL_INFO } from '../labels.ts'
import { sealTo } from '../seal.ts'
import { extendChain, headV2, linkedReset, makeDevice, makeHk, startChain, type TestHk } from '../testing.ts'
import { bundleLengthOk, sealHkBundle } from './bundle.ts'
import { type KeySealContents, type KeySealRoster, openKeySeal, sealKeySeal } from './key-seal.ts'
import {
  addCached,
  bundleCarries,
  emptyRing,
  heldHks,
  holds,
  openBundles,
  publisherBundleOk,
  setCurrent,
} from './ring.ts'
import { doneLoopSteps } from './ring-pass.ts'
import type { RetainedHk, RingAnswer, RingAsk, RingPassContext, ServedBundle } from './types.ts'

const [me, other] = [makeDevice(), makeDevice()]

describe('a key seal', () => {
  const recovery = { recPub: makeHk().hkPub, recAuthPub: b64u(other.edPub) }
  const before = extendChain(startChain('ada', { version: 2, device: me }), { recovery })
  const chain = linkedReset(before)
  const { roster } = headV2(chain)
  const hk = chain.hks.at(-1) ?? expect.unreachable()
  // The anchor names the chain as it was before the reset, and its one link leads from that AIK to
  // the new one.
  const anchor = { recPub: recovery.recPub, anchorAikPub: before.aikPub, anchor: before.head.hash, links: [chain.link] }
  const contents = { hkSk: hk.sk, aikSk: chain.aikSk, anchor }
  // `inside` changes what gets sealed and `judged` only the roster used for opening, so each
  // refusal below can be traced to one side.
  const open = (inside: Partial<KeySealContents>, judged: Partial<KeySealRoster>, sdId = me.sdId) => {
    const seal = sealKeySeal({ ...roster, hkId: hk.hkId, sdId }, b64u(me.xPub), { ...contents, ...inside })
    return openKeySeal(seal, { ...roster, ...judged }, me.sdId, me.xSk)
  }

  test('brings a kept device the keys of a linked start, and no other device', () => {
    expect(open({}, {})).toEqual({ ok: true, contents })
    expect(open({ aikSk: undefined, anchor: undefined }, { recovery: null })).toEqual({
      ok: true,
      contents: { hkSk: hk.sk },
    })
    // The seal still uses this device's `xPub`, so only the device id in the bound data differs,
    // and that alone must stop it from opening.
    expect(open({}, {}, other.sdId)).toEqual({ ok: false, reason: 'no-open' })
  })

  // The reasons follow the order of the checks. Without a history key in the roster nothing is
  // opened, another epoch changes the bound data, and the remaining rows open but hold keys or an
  // anchor that don't fit the roster.
  test.each<[string, Partial<KeySealContents>, Partial<KeySealRoster>]>([
    ['shape', {}, { hk: null }],
    ['no-open', {}, { epoch: 2 }],
    ['bad-key', { hkSk: makeHk().sk }, {}],
    ['bad-key', { aikSk: before.aikSk }, {}],
    ['bad-key', {}, { linkedStart: false }],
    ['bad-key', {}, { restoredStart: true }],
    ['bad-key', { anchor: undefined }, {}],
    ['bad-key', {}, { recovery: null }],
    ['bad-key', { anchor: { ...anchor, recPub: hk.hkPub } }, {}],
    ['bad-key', { anchor: { ...anchor, links: [] } }, {}],
  ])('is refused (%#): %s', (reason, inside, judged) => {
    expect(open(inside, judged)).toEqual({ ok: false, reason })
  })

  // Only the last row has an impossible length. The others pass as one or two secrets without an
  // anchor, so the mismatch between flags and fields shows only once the contents are read: a
  // field is missing, or 32 bytes are left over.
  test.each<[string, Uint8Array[], object]>([
    ['the history key alone', [u8(0), hk.sk], { ok: true }],
    ['an unknown flag', [u8(4), hk.sk], { reason: 'bad-key' }],
    ['a flag without its field', [u8(2), hk.sk], { reason: 'bad-key' }],
    ['a field without its flag', [u8(0), hk.sk, chain.aikSk], { reason: 'bad-key' }],
    ['one byte more', [u8(0), hk.sk, u8(0)], { reason: 'shape' }],
  ])('written by hand, with %s', (_, fields, verdict) => {
    // The bound data is spelled out instead of taken from the module, so a change of its layout
    // fails here.
    const bind = concat(lp('ada'), b64UrlToBytes(chain.aikPub), u32be(1), ...[hk.hkId, me.sdId].map(b64UrlToBytes))
    const seal = b64u(sealTo(6, concat(...fields), CTX_KEYSEAL_INFO, CTX_KEYSEAL_AAD, bind, me.xPub))
    expect(openKeySeal(seal, { ...roster, recovery: null }, me.sdId, me.xSk)).toMatchObject(verdict)
  })
})

const [oldest, older, old, head] = [makeHk(), makeHk(), makeHk(), makeHk()]
const ids = (...hks: TestHk[]) => hks.map(({ hkId }) => hkId)
/**
 * The order runs from the oldest key to the newest, and the tests rely on it to tell which keys
 * are older.
 */
const listing = { order: ids(oldest, older, old, head), complete: true }
const ring = setCurrent(emptyRing(), head.sk)
const bundle = (under: TestHk, ...entries: TestHk[]): ServedBundle => ({
  madeBySdId: other.sdId,
  bundle: sealHkBundle(entries, 'ada', under.hkPub, other.sdId),
  fromPublish: true,
})

describe('the ring', () => {
  test('never loses a key, and holds no inherited name', () => {
    // Making `old` current moves `head` into the cache and takes `old` out of it, so no key is
    // lost or held twice.
    const next = setCurrent(addCached(ring, old), old.sk)
    expect([next.current?.hkId, Object.keys(next.cache)]).toEqual([old.hkId, [head.hkId]])
    expect(heldHks(next).get(head.hkId)).toEqual(head.sk)
    // A plain `in` check on the cache object would find this name on its prototype.
    expect(holds(next, 'constructor')).toBe(false)
  })

  test('takes only listed, older keys that give their id, from the maker that the bundle names', () => {
    const forged = { ...oldest, sk: makeHk().sk }
    const misnamed = { ...bundle(old, oldest), madeBySdId: me.sdId }
    // In the first bundle `head` is newer than `old`, the fresh key is not listed, and `forged`
    // has a secret that doesn't give its id, which leaves `older`. The second was sealed under
    // another maker's id than it states, and the third is not base64url.
    const served = [bundle(old, head, makeHk(), forged, older), misnamed, { ...misnamed, bundle: '%' }]
    const opened = openBundles(setCurrent(emptyRing(), old.sk), 'ada', old.hkId, served, listing)
    expect(opened).toMatchObject({ accepted: [older.hkId], notYet: false })
    expect(Object.keys(opened.ring.cache)).toEqual([older.hkId])
  })

  test('judges a waiting entry again once the listing has grown', () => {
    const served = [bundle(head, old)]
    const short = { order: ids(head), complete: false }
    const first = openBundles(ring, 'ada', head.hkId, served, short)
    // The second call gets the ring of the first and must still report the entry as waiting. Were
    // the bundle marked as done too early, the grown listing below would accept nothing.
    const second = openBundles(first.ring, 'ada', head.hkId, served, short)
    expect([first.notYet, second.notYet, second.accepted]).toEqual([true, true, []])
    expect(openBundles(second.ring, 'ada', head.hkId, served, listing)).toMatchObject({
      accepted: ids(old),
      notYet: false,
    })
    // The ring passed in stays untouched, which the other tests need because they share it.
    expect(ring.opened).toEqual({})
  })

  test.each<[string, number, TestHk[], boolean]>([
    ['two keys', 2, [old, older], true],
    ['one key twice', 2, [old, old], false],
    ['too low a count', 1, [old, older], false],
    ['too high a count', 3, [old, older], false],
  ])('a bundle written by hand, with %s', (_, count, entries, opens) => {
    // The count is written apart from the entries so that the two can disagree: 1 leaves an entry
    // unread, and 3 runs out of bytes.
    const plain = concat(u16be(count), ...entries.flatMap(({ hkId, sk }) => [b64UrlToBytes(hkId), sk]))
    const bind = concat(lp('ada'), ...[head.hkId, other.sdId].map(b64UrlToBytes))
    const sealed = b64u(sealTo(7, plain, CTX_HKBUNDLE_INFO, CTX_HKBUNDLE_AAD, bind, b64UrlToBytes(head.hkPub)))
    expect(bundleCarries(sealed, 'ada', head.sk, other.sdId)).toEqual(opens ? new Set(ids(...entries)) : null)
  })

  test('a bundle has a sound length, never carries its own key, and with a rotation must carry the replaced one', () => {
    // 63 bytes are a bundle without entries and each entry adds 48. So 111 holds one, 98,367 holds
    // 2,048 (63 + 2,048 × 48), and 98,415 would hold one too many.
    expect([63, 110, 111, 112, 98_367, 98_415].filter(bundleLengthOk)).toEqual([111, 98_367])
    expect(() => bundle(head, head)).toThrow('bundle entry')
    expect(() => bundle(head, old, old)).toThrow('bundle entry')
    // `old` is the replaced key: the first bundle carries it, the second carries only `older`, and
    // the third is no bundle at all.
    const verdicts = [bundle(head, old), bundle(head, older), null].map((one) =>
      publisherBundleOk(one, 'ada', head.sk, old.hkId),
    )
    expect(verdicts).toEqual([true, false, false])
  })
})

describe('a pass', () => {
  const retainedOf = (hk: TestHk, makers = [other.sdId]): RetainedHk => ({ hkId: hk.hkId, makers, ackedByYou: false })

  /** Against a server that has three rotations behind it. */
  function run(options: {
    context?: Partial<RingPassContext>
    retained?: RetainedHk[]
    fails?: (ask: RingAsk) => boolean
  }) {
    const { context, retained = [retainedOf(older), retainedOf(old)], fails } = options
    // Each key's bundle holds just the next older key, so the pass reaches `oldest` only by
    // opening one bundle after another.
    const stored = new Map([
      [head.hkId, [bundle(head, old)]],
      [old.hkId, [bundle(old, older)]],
      [older.hkId, [bundle(older, oldest)]],
    ])
    const puts: Extract<RingAsk, { kind: 'put' }>[] = []
    function answer(ask: RingAsk): RingAnswer {
      // A put is noted before it can fail, so `puts` shows what was asked for and not what was
      // stored.
      if (ask.kind === 'put') puts.push(ask)
      if (fails?.(ask)) return 'retry'
      if (ask.kind === 'retained')
        return { retained, evicted: ids(old, oldest).map((hkId) => ({ hkId, makerSdId: 'x' })) }
      // A copy, so that a bundle put later doesn't appear in an answer already given.
      if (ask.kind === 'bundles') return [...(stored.get(ask.hkId) ?? [])]
      if (ask.bundle) stored.get(ask.hkId)?.push({ madeBySdId: me.sdId, bundle: ask.bundle, fromPublish: false })
      return null
    }
    const pass = doneLoopSteps(addCached(ring, old), {
      userId: 'ada',
      mySdId: me.sdId,
      head,
      listing,
      canPut: true,
      ...context,
    })
    let step = pass.next()
    // The first `next` only runs the generator to its first question. From then on each call hands
    // in the answer to the question before it.
    while (!step.done) step = pass.next(answer(step.value))
    return { ...step.value, puts }
  }

  test('learns every era, puts its own bundle, and only then acknowledges', () => {
    const { puts, ...result } = run({})
    expect([...(bundleCarries(puts[0]?.bundle ?? '', 'ada', head.sk, me.sdId) ?? [])]).toEqual(ids(old, older, oldest))
    // The first put brings the bundle without acknowledgements, and the second acknowledges the
    // retained keys. `oldest` was evicted without being acknowledged, so it is reported.
    expect(puts.map(({ acks }) => acks)).toEqual([[], ids(older, old)])
    expect(result).toMatchObject({
      outstanding: false,
      ring: { acked: ids(older, old) },
      evictedUnacked: [{ hkId: oldest.hkId }],
    })
  })

  test('acknowledges no key of which a maker’s bundle was withheld', () => {
    // The listing names two makers for `old`, but the server serves only one bundle for it, so
    // `old` must stay unacknowledged although its key is held.
    const result = run({ retained: [retainedOf(older), retainedOf(old, [other.sdId, me.sdId])] })
    expect([result.acked, result.openedRetained]).toEqual([ids(older), ids(older)])
  })

  test.each<[string, (ask: RingAsk) => boolean, boolean]>([
    ['the listing', (ask) => ask.kind === 'retained', true],
    ['some bundles', (ask) => ask.kind === 'bundles' && ask.hkId === older.hkId, true],
    ['the own bundle', (ask) => ask.kind === 'put', false],
  ])('acknowledges nothing and is owed again when %s got lost', (_, fails, incomplete) => {
    expect(run({ fails })).toMatchObject({ acked: [], outstanding: true, incomplete })
  })

  test('of a restore only reads', () => {
    const result = run({ context: { canPut: false } })
    // Nothing is put and nothing stays owed, yet all four keys have been learned.
    expect([result.puts, result.outstanding, heldHks(result.ring).size]).toEqual([[], false, 4])
  })
})
