/*
 * Exercises roster encoding, decoding, signing and the chain rules against real chains built once
 * at module level. One version 2 chain grows over three epochs and one version 1 chain over two,
 * and the tests share their heads. Most refusals are table cases: a small change is spread over a
 * sound roster, and the exact message shows which rule stopped it. Since the fixtures are shared,
 * a case must copy a roster and never alter it in place.
 */
import { describe, expect, test } from 'vitest'
import { b64u, concat } from '../bytes.ts'
import { CTX_ROSTER } from '../labels.ts'
import { signCtx } from '../signature.ts'
import {
  deviceEntry,
  extendChain,
  headV2,
  linkedReset,
  makeDevice,
  makeHk,
  makeIdentity,
  startChain,
  upgradeChain,
} from '../testing.ts'
import {
  checkChainStart,
  checkChainStartV2,
  checkLinkedStart,
  checkSuccessor,
  checkSuccessorV2,
  checkUpgradeSuccessor,
} from './chain.ts'
import { decodeRoster, decodeRosterV2 } from './decode.ts'
import { encodeRoster, encodeRosterV2 } from './encode.ts'
import { openAnyRoster, openSignedRoster, signRoster, signRosterV2 } from './signed.ts'
import { type RosterDevice, type SecretRosterV2, VIA, ZERO_HASH_B64 } from './types.ts'

/**
 * The change replaces whole top-level fields, so a case that alters one part of `recovery` must
 * spread the rest back in.
 */
type Case = [message: string, change: Partial<SecretRosterV2>]

/**
 * The two helpers are used merely as sources of fresh, well-formed keys: an X25519 key for
 * `recPub` and a signing key for `recAuthPub`.
 */
const newRecovery = () => ({ recPub: makeHk().hkPub, recAuthPub: makeIdentity('ada').aikPub })
/**
 * Each device has a fixed part. The laptop and the phone stay in the chain, `gone` is added and
 * then removed, and the tablet never enters the shared version 2 chain, so it can serve as a new
 * device.
 */
const [laptop, phone, gone, tablet] = [makeDevice(), makeDevice('Phone', 'android'), makeDevice(), makeDevice()]
const start = startChain('ada', { version: 2, device: laptop })
/**
 * Epoch 2 brings the phone, `gone` and the recovery entry; epoch 3 removes `gone`. Hence the
 * numbers in the cases below: 4 is too high for a field of the head, and right for its successor.
 */
const grown = extendChain(start, { add: [phone, gone], recovery: newRecovery() })
const chain = extendChain(grown, { remove: [gone] })
const head = headV2(chain)
const { devices, aikPub } = head.roster
const { hkPub } = head.roster.hk ?? expect.unreachable()
const recovery = head.roster.recovery ?? expect.unreachable()
/**
 * The HKs of the whole chain, the current one included, so that bringing back an old HK can be
 * told from listing a new one.
 */
const everHks = new Set(chain.hks.map(({ hkId }) => hkId))
const firstHkPub = chain.hks[0]?.hkPub ?? ''
/**
 * A key that belongs to no chain. Putting it in a case breaks the rule under test without also
 * tripping a rule against reused keys.
 */
const fresh = makeHk().hkPub
const stranger = makeIdentity('ada')
const v1 = extendChain(startChain('ada', { device: laptop }), { add: [phone] })
/**
 * The version 1 checks take the head as one flat object, with the hash beside the roster fields.
 */
const v1Head = { ...v1.head.roster, hash: v1.head.hash }

/**
 * Only the first device is changed, and it is a copy. The result is a partial roster, ready to be
 * spread over a sound one.
 */
const changing = (list: readonly RosterDevice[], change: Partial<RosterDevice>) => ({
  devices: list.map((device, at) => (at === 0 ? { ...device, ...change } : device)),
})

describe('the format', () => {
  // The base is the head at epoch 3. The encoder stops at the first broken rule, so a change may
  // break later rules too, but must break none before the one named.
  test.each<Case>([
    ['userId', { userId: '\uFEFFada' }],
    ['aikPub not acceptable', { aikPub: ZERO_HASH_B64 }],
    ['epoch', { epoch: 0 }],
    ['start flags only at epoch 1', { linkedStart: true }],
    ['restored without linked', { epoch: 1, restoredStart: true }],
    ['prevHash vs epoch and flags', { prevHash: ZERO_HASH_B64 }],
    ['prevHash vs epoch and flags', { epoch: 1 }],
    ['device count', { devices: Array.from({ length: 17 }, () => deviceEntry(laptop, 1, 1)) }],
    ['xPub not acceptable', changing(devices, { xPub: ZERO_HASH_B64 })],
    ['edPub not acceptable', changing(devices, { edPub: ZERO_HASH_B64 })],
    ['sdId does not match edPub', changing(devices, { edPub: stranger.aikPub })],
    ['label', changing(devices, { label: 'a\u202Eb' })],
    ['addedEpoch', changing(devices, { addedEpoch: 4 })],
    ['via', changing(devices, { via: 8 })],
    ['duplicate sdId', { devices: [...devices, ...devices] }],
    ['history entry vs n', { hk: null }],
    ['history entry vs n', { devices: [] }],
    ['hkPub not acceptable', { hk: { hkPub: ZERO_HASH_B64, hkEpoch: 1 } }],
    ['hkEpoch', { hk: { hkPub, hkEpoch: 4 } }],
    ['recPub not acceptable', { recovery: { ...recovery, recPub: ZERO_HASH_B64 } }],
    ['recAuthPub not acceptable', { recovery: { ...recovery, recAuthPub: ZERO_HASH_B64 } }],
    ['recAddedEpoch', { recovery: { ...recovery, recAddedEpoch: 4 } }],
    ['duplicate X25519 key', changing(devices, { xPub: hkPub })],
    ['duplicate X25519 key', { recovery: { ...recovery, recPub: hkPub } }],
    ['recAuthPub reused', { recovery: { ...recovery, recAuthPub: aikPub } }],
    ['recAuthPub reused', { recovery: { ...recovery, recAuthPub: b64u(phone.edPub) } }],
  ])('refuses: %s', (message, change) => {
    // Message and kind are matched in full. A plain string would match any message that contains
    // it, so 'epoch' would also accept 'prevHash vs epoch'.
    const refusal = expect.objectContaining({ kind: 'bad-roster', message })
    expect(() => encodeRosterV2({ ...head.roster, ...change })).toThrow(refusal)
  })

  test('version 1 refuses a shared X25519 key, a stray predecessor and devices out of order', () => {
    const { roster, bytes } = v1.head
    // The twin keeps its own `sdId` and `edPub`, so it passes the device checks and the `sdId`
    // comparison, and only the shared `xPub` is left to refuse.
    const twin = { ...deviceEntry(tablet, 1), xPub: b64u(laptop.xPub) }
    expect(() => encodeRoster({ ...roster, devices: [...roster.devices, twin] })).toThrow('duplicate xPub')
    // The roster comes from epoch 2 and has a real predecessor, which epoch 1 does not allow in
    // version 1. This rule runs before the devices are looked at, so their `addedEpoch` does not
    // interfere.
    expect(() => encodeRoster({ ...roster, epoch: 1 })).toThrow('prevHash vs epoch')
    // The lengths of encodings with no device and with one device serve as the offsets where the
    // first and second device begin.
    const devicesAt = encodeRoster({ ...roster, devices: [] }).length
    const secondAt = encodeRoster({ ...roster, devices: roster.devices.slice(0, 1) }).length
    // The prefix keeps its count of two and both records stay whole, so the bytes still parse. The
    // refusal comes from encoding them again in sorted order.
    const swapped = concat(bytes.subarray(0, devicesAt), bytes.subarray(secondAt), bytes.subarray(devicesAt, secondAt))
    expect(() => decodeRoster(swapped)).toThrow('not canonical')
  })

  test('the largest rosters fit exactly', () => {
    // Sixteen is the most devices allowed, and each label takes 160 bytes in UTF-8, as an emoji is
    // four bytes.
    const full = Array.from({ length: 16 }, () => deviceEntry(makeDevice('😀'.repeat(40)), 1, 6))
    const roster = { ...head.roster, userId: 'a'.repeat(128), devices: full }
    expect(openSignedRoster(signRoster(roster, chain.aikSk)).bytes).toHaveLength(4280)
    // Version 2 adds 131 bytes to the same roster: 1 for the flags, 16 for the `via` bytes, 37 for
    // the history entry and 77 for the recovery entry, presence bytes included.
    expect(openAnyRoster(signRosterV2(roster, chain.aikSk)).bytes).toHaveLength(4411)
    // One byte over the limit. The zero-filled array has a wrong version as well, so the message
    // proves that the length is checked first.
    expect(() => decodeRosterV2(new Uint8Array(4412))).toThrow('too long')
  })

  test('a roster opens only for its account, under its own AIK and its version’s label', () => {
    // The signature is genuine and the key is right; only the label belongs to version 1. Opening
    // therefore gets through decoding and fails at the signature.
    const underOldLabel = {
      roster: b64u(chain.head.bytes),
      sig: b64u(signCtx(chain.aikSk, CTX_ROSTER, chain.head.bytes)),
    }
    expect(() => openAnyRoster(underOldLabel)).toThrow(expect.objectContaining({ kind: 'bad-sig' }))
    expect(() => openAnyRoster(chain.entries[0], 'ben')).toThrow('roster names another account')
    expect(() => openSignedRoster(v1.entries[0], '')).toThrow('roster names another account')
    expect(() => openSignedRoster(chain.entries[0])).toThrow('version')
    // Both signers give the same message by different routes: version 1 compares public keys
    // before encoding, version 2 checks the finished signature.
    expect(() => signRoster(v1.head.roster, stranger.aikSk)).toThrow('AIK does not match the roster')
    expect(() => signRosterV2(head.roster, stranger.aikSk)).toThrow('AIK does not match the roster')
  })
})

/**
 * Registers tests, so it must be called while a `describe` body runs. The sound roster is tested
 * unchanged first; without that, a case could pass because the base was already refused.
 */
function refuses(check: (roster: SecretRosterV2) => unknown, sound: SecretRosterV2, cases: Case[]) {
  test('accepts the sound roster', () => expect(() => check(sound)).not.toThrow())
  test.each(cases)('refuses: %s', (message, change) => {
    expect(() => check({ ...sound, ...change })).toThrow(expect.objectContaining({ kind: 'bad-chain', message }))
  })
}

describe('a start', () => {
  const sound = headV2(start).roster
  // A version 2 roster has all the fields of version 1, so the same start can be given to the
  // version 1 check.
  refuses(checkChainStart, sound, [
    ['a chain starts at epoch 1', { epoch: 2 }],
    ['a chain starts with exactly its minting device', { devices }],
  ])
  refuses(checkChainStartV2, sound, [
    ['an unlinked chain starts at epoch 1, flags 0, no prevHash', { linkedStart: true }],
    ['a chain starts with exactly its minting device, via first', changing(sound.devices, { via: VIA.code })],
    ['a chain start lists HK₁', { hk: null }],
    ['recAddedEpoch at a chain start', { recovery }],
  ])
})

describe('a linked start', () => {
  const sound = headV2(linkedReset(chain, [phone])).roster
  // The closure fixes the old head and the known HKs, so the cases vary nothing but the new
  // roster. The head's own HK is among those known, which is why listing it again is refused.
  refuses((roster) => checkLinkedStart(roster, head, everHks), sound, [
    ['a linked start is epoch 1, flags 1', { restoredStart: true }],
    ['a linked start names its head', { prevHash: grown.head.hash }],
    ['another account', { userId: 'ben' }],
    ['a linked start changes the AIK', { aikPub }],
    ['a linked start keeps a device', { devices: [] }],
    ['a linked start never adds a device', { devices: [deviceEntry(tablet, 1, VIA.code)] }],
    ['a carried device changed', changing(sound.devices, { addedEpoch: 2 })],
    ['a carried device changed', changing(sound.devices, { xPub: fresh })],
    ['a linked start lists HK at 1', { hk: null }],
    ['an HK never returns', { hk: { hkPub, hkEpoch: 1 } }],
    [
      'a linked start never introduces a recovery entry',
      { recovery: { ...recovery, recPub: fresh, recAddedEpoch: 1 } },
    ],
  ])
})

describe('the upgrade', () => {
  // The sound roster follows the version 1 head with the same devices. The recovery case borrows
  // an entry added at epoch 2 of the other chain, so its epoch is not that of the upgrade.
  const sound = headV2(upgradeChain(v1)).roster
  refuses((roster) => checkUpgradeSuccessor(v1Head, roster), sound, [
    ['an upgrade adds or removes nobody', { devices: sound.devices.slice(1) }],
    ['an upgrade carries the v1 head byte for byte, via 0', changing(sound.devices, { via: VIA.scan })],
    ['an upgrade carries the v1 head byte for byte, via 0', changing(sound.devices, { xPub: fresh })],
    ['an upgrade lists HK₁ at its epoch', { hk: { hkPub, hkEpoch: 1 } }],
    ['recAddedEpoch', { recovery }],
  ])
})

describe('a successor', () => {
  // Extending without a change gives epoch 4 with the same devices, HK and recovery entry, so each
  // case shows the effect of its own change.
  const sound = headV2(extendChain(chain)).roster
  // The removed `sdId` is passed in separately, because the head lists only current devices and
  // cannot tell that `gone` was once there.
  const check = (roster: SecretRosterV2) => checkSuccessorV2(head, roster, new Set([gone.sdId]), everHks)
  const rotated = { hk: { hkPub: fresh, hkEpoch: 4 } }
  // The later spread overrides both recovery keys while `recAddedAt` stays as it was. Used alone
  // this is refused for want of a new HK; together with `rotated` it is accepted below.
  const replaced = { recovery: { ...recovery, ...newRecovery(), recAddedEpoch: 4 } }
  const adding = (device: RosterDevice) => ({ devices: [...devices, device] })
  refuses(check, sound, [
    ['AIK changed without a reset', { aikPub: stranger.aikPub }],
    ['epoch is not head + 1', { epoch: 5 }],
    ['prevHash does not link', { prevHash: grown.head.hash }],
    ['flags', { linkedStart: true }],
    ['a kept device changed', changing(devices, { via: 6 })],
    ['a kept device changed', changing(devices, { xPub: fresh })],
    ['new device addedEpoch', adding(deviceEntry(tablet, 3, VIA.code))],
    ['an added device names how it was added', adding(deviceEntry(tablet, 4, VIA.first))],
    ['a removed device came back', adding(deviceEntry(gone, 4, VIA.code))],
    ['recPub and recAuthPub change together or not at all', { recovery: { ...recovery, recPub: fresh } }],
    ['recPub and recAuthPub change together or not at all', { recovery: { ...recovery, recAddedAt: 1 } }],
    ['recAddedEpoch', { recovery: { ...recovery, ...newRecovery() } }],
    ['an empty roster lists no HK', { devices: [] }],
    ['an empty roster keeps the recovery entry', { devices: [], hk: null, recovery: null }],
    ['hkEpoch changed alone', { hk: { hkPub, hkEpoch: 4 } }],
    ['a new HK is listed at its epoch', { hk: { hkPub: fresh, hkEpoch: 3 } }],
    ['an HK never returns', { hk: { hkPub: firstHkPub, hkEpoch: 4 } }],
    ['this change must rotate the HK', { devices: devices.slice(1) }],
    ['this change must rotate the HK', { recovery: null }],
    ['this change must rotate the HK', replaced],
  ])

  test('tells what changed', () => {
    // Code 6 is accepted for an added device, and adding a device does not by itself call for a
    // new HK.
    const added = deviceEntry(tablet, 4, 6)
    expect(check({ ...sound, ...adding(added) })).toEqual({
      added: [added],
      removed: [],
      hkRotated: false,
      recovery: 'kept',
    })
    expect(check({ ...sound, ...rotated, ...replaced })).toMatchObject({ hkRotated: true, recovery: 'replaced' })
    // Emptying the roster counts as a rotation even though no new HK is listed. The recovery entry
    // has to stay, so it is reported as kept.
    expect(check({ ...sound, devices: [], hk: null })).toEqual({
      added: [],
      removed: devices,
      hkRotated: true,
      recovery: 'kept',
    })
    // The step from epoch 1 to epoch 2 is the one where the recovery entry goes from absent to
    // present.
    expect(checkSuccessorV2(headV2(start), headV2(grown).roster, new Set(), new Set())).toMatchObject({
      recovery: 'added',
    })
  })

  test('of version 1 adds and removes freely, but follows no empty roster', () => {
    const next = extendChain(v1, { add: [tablet, gone], remove: [phone] }).head.roster
    const { added, removed } = checkSuccessor(v1Head, next, new Set())
    expect([added.length, removed.map(({ sdId }) => sdId)]).toEqual([2, [phone.sdId]])
    // The same roster was accepted just above with an empty set. A return is detected from the set
    // passed in, not from the head.
    expect(() => checkSuccessor(v1Head, next, new Set([gone.sdId]))).toThrow('a removed device came back')
    expect(() => checkSuccessor({ ...v1Head, devices: [] }, next, new Set())).toThrow('an empty roster is final')
  })
})
