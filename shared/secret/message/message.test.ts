/*
 * Seals messages from one writer and opens them as one reader, with a real envelope as the base
 * and one thing changed in each table row. Pins built from two test chains supply the device
 * lists, and the open helper supplies the reader's context and keys. The first tables cover what
 * opens, what is refused and for which reason, and which warnings and audit results come with a
 * message that opens. The later ones call the header and payload encoders, the device lookup, the
 * send view and the dismissal filter directly. The fixtures are shared across the tests, so a
 * change belongs in a spread copy and not in the fixture itself.
 */
import { describe, expect, test } from 'vitest'
import { b64UrlToBytes } from '../../base64url.ts'
import { b64u } from '../bytes.ts'
import { newMessageUuid } from '../ids.ts'
import { emptyPin } from '../pins/stored.ts'
import type { HeldRoster, RosterPin } from '../pins/types.ts'
import { ZERO_HASH_B64 } from '../roster/types.ts'
import { deviceEntry, extendChain, headV2, makeDevice, makeIdentity, startChain, type TestChain } from '../testing.ts'
import { openHkWrap, openMessageKey } from './content-key.ts'
import { decodeHeaderB64, encodeHeader } from './header.ts'
import { type OpenContext, openMessage } from './open-message.ts'
import { encodePayload } from './payload.ts'
import { deviceAt, pinSendView } from './pin-views.ts'
import { type MessageToSeal, sealMessage } from './seal-message.ts'
import { ctHashB64, signMessage } from './signature.ts'
import type { MessageHeader, MessagePayload, SecretEnvelope } from './types.ts'
import { keepLineDismissal, vouchedLineKey } from './vouched-line.ts'

// Ben writes, Ada reads. Both chains are at epoch 2.
const [adaPc, benPc, stranger] = [makeDevice(), makeDevice('Ben’s PC'), makeDevice()]
const ada = extendChain(startChain('ada', { version: 2, device: adaPc }))
const ben = extendChain(startChain('ben', { version: 2, device: benPc }))
const adaHk = ada.hks[0] ?? expect.unreachable()
const otherAik = makeIdentity('x').aikPub
const NOW = 1_700_000_000_000

/**
 * Builds the pin that a client would hold after following the chain to its head: same epoch,
 * devices and roster hash. Since the hash is the one the message signs, an unchanged envelope
 * raises no head alert.
 */
function pinOf(chain: TestChain): RosterPin {
  const { roster, hash } = headV2(chain)
  const { userId, aikPub, epoch, devices, hk } = roster
  return {
    ...emptyPin(userId, aikPub, 0),
    epoch,
    rosterHash: hash,
    devices,
    v2: { since: 1, hk, recovery: null, log: [] },
  }
}

/**
 * Named from the reader's side: own is the account that opens, peer the one that wrote.
 */
const [own, peer] = [pinOf(ada), pinOf(ben)]
const heads = { from: ben.head.hash, to: ada.head.hash }
/**
 * The audience takes in the devices of both accounts, as the header rules need the sender's own
 * device in it. Only the reader gets a history wrap, which is the sole way in for a device outside
 * the audience.
 */
const message: MessageToSeal = {
  kind: 'send',
  uuid: newMessageUuid(),
  editSeq: 0,
  sentAt: NOW,
  from: { userId: 'ben', sdId: benPc.sdId, aikPub: ben.aikPub, epoch: 2 },
  to: { userId: 'ada', aikPub: ada.aikPub, epoch: 2 },
  audience: [...own.devices, ...peer.devices],
  payload: { text: 'hello', allowForwardOut: false },
  heads,
  hkWrapsTo: [{ userId: 'ada', hkPub: adaHk.hkPub }],
}
const { from, to, payload } = message

/**
 * The signature covers the header bytes and the hash of the ciphertext. Signing again here lets a
 * row pair a header with a foreign ciphertext, or use another device's key, and so reach the check
 * that comes after or at the signature.
 */
function signed(header: string, ct: string, device = benPc) {
  return { header, ct, sig: signMessage(device.edSk, b64UrlToBytes(header), b64UrlToBytes(ctHashB64(ct))) }
}

/**
 * Shapes the result like the row one device receives: of all the wraps it keeps only the one for
 * the reader's PC.
 */
function seal(change: Partial<MessageToSeal> = {}): SecretEnvelope {
  const { headerB64, ct, wraps, hkWraps } = sealMessage({ ...message, ...change })
  return { ...signed(headerB64, ct), wrap: wraps.find(({ sdId }) => sdId === adaPc.sdId)?.wrap, hkWraps }
}

/**
 * 'awaited' is listed but not held, which is the state that makes findKey answer 'no-key' and not
 * give up on the message.
 */
const hk: NonNullable<OpenContext['hk']> = {
  held: new Set([adaHk.hkId]),
  listed: new Set([adaHk.hkId, 'awaited']),
  unwrap: async (ask) => openHkWrap(ask.wrap, ask.fromUserId, ask.uuid, ask.editSeq, 'ada', adaHk.sk),
}

/**
 * A change replaces whole fields. A row that passes pins must therefore give both of them, which
 * is what peerWith and ownWith do.
 */
const open = (envelope: SecretEnvelope, change: Partial<OpenContext> = {}) =>
  openMessage(envelope, {
    myUserId: 'ada',
    peerId: 'ben',
    mySdId: adaPc.sdId,
    pins: { own, peer },
    rowAt: NOW,
    unwrap: async (ask) => openMessageKey(ask.wrap, ask.fromUserId, ask.uuid, ask.editSeq, adaPc.sdId, adaPc.xSk),
    hk,
    ...change,
  })

const envelope = seal()
/**
 * Same message, sealed a second time. The uuid and editSeq agree but the content key does not, so
 * its wrap opens and then fails the first envelope's commitment.
 */
const twin = seal()
const peerWith = (change: Partial<RosterPin>) => ({ pins: { own, peer: { ...peer, ...change } } })
const ownWith = (change: Partial<RosterPin>) => ({ pins: { own: { ...own, ...change }, peer } })
/**
 * The peer has moved to epoch 3 without the device, while hashes still records the head of epoch
 * 2. Without that record an altered head at epoch 2 would have nothing to differ from.
 */
const benRemoved = peerWith({
  devices: [],
  epoch: 3,
  hashes: { 2: heads.from },
  removed: [{ ...deviceEntry(benPc, 1), removedEpoch: 3 }],
})
/**
 * This device is not in the audience, so findKey skips the own wrap and goes straight to the
 * history wraps.
 */
const NEWCOMER = { mySdId: stranger.sdId }
/**
 * An identity left behind at epoch 4. A header that names it at epoch 5 is past its end, which is
 * what the 'peer-on-old-keys' row relies on.
 */
const held: HeldRoster = {
  aikPub: otherAik,
  finalEpoch: 4,
  finalHash: heads.to,
  truncated: false,
  closedByLink: false,
  hkIdsTruncated: false,
  hkIds: [],
  devices: [{ ...deviceEntry(benPc, 2), removedEpoch: 4 }],
}

test('the longest message opens by the device’s wrap, and on a later device by the history key', async () => {
  // The euro sign takes three bytes in UTF-8 but counts as one in a string's length. 50,000 of
  // them make 150,000 bytes, so both the length limit and the byte limit are put to work.
  const replyTo = { fromUserId: 'ada', uuid: newMessageUuid() }
  const longest = { text: '€'.repeat(50_000), allowForwardOut: true, replyTo, forwardedFrom: '€'.repeat(64) }
  const sealed = seal({ payload: longest })
  const opened = { ok: true, payload: longest, warnings: [], deviceLabel: 'Ben’s PC', audit: { alerts: [] } }
  expect(await open(sealed, { hk: undefined })).toMatchObject(opened)
  expect(await open(sealed, NEWCOMER)).toMatchObject(opened)
})

/**
 * Five entries with an unknown id fill every place that is tried, and the sound wrap stands sixth.
 * The id 'x' is neither held nor listed, so nothing is awaited and the result is 'not-for-device'.
 */
const sixth = [...Array.from({ length: 5 }, () => ({ hkId: 'x', wrap: '' })), ...(envelope.hkWraps ?? [])]
/**
 * The first wrap opens to a key that breaks the commitment, and the second names a listed key that
 * is not held. Waiting must win over the bad commitment.
 */
const awaited = [...(twin.hkWraps ?? []), { hkId: 'awaited', wrap: '' }]

// Columns are the name, the expected reason, the change to the envelope and the change to the
// context. The rows follow the order of the checks in openMessage roughly, and each alters as
// little as it can so that the earlier checks still pass.
test.each<[string, string, Partial<SecretEnvelope>, Partial<OpenContext>?]>([
  ['a padded header', 'bad-header', { header: `${envelope.header}=` }],
  ['a row of another thread', 'wrong-thread', {}, { peerId: 'cleo' }],
  ['an own row without an own pin', 'stale', {}, { myUserId: 'ben', peerId: 'ada', pins: {}, fetched: true }],
  ['an unknown identity', 'stale', {}, peerWith({ aikPub: otherAik })],
  ['an identity unknown after a fetch', 'unknown-device', {}, { ...peerWith({ aikPub: otherAik }), fetched: true }],
  ['a device that was never listed', 'unknown-device', {}, peerWith({ devices: [] })],
  ['a red pin', 'untrusted', {}, peerWith({ tampered: { reason: 'fork', at: 1 } })],
  ['a ciphertext without content', 'bad-ct', { ct: 'A'.repeat(22) }],
  ['a swapped ciphertext', 'bad-sig', { ct: twin.ct }],
  ['another signer', 'bad-sig', signed(envelope.header, envelope.ct, stranger)],
  ['a signed ciphertext of another header', 'bad-ct', signed(envelope.header, twin.ct)],
  ['a wrap of another key, though a sound one follows', 'bad-commit', { wrap: twin.wrap }],
  ['a history wrap of another key', 'bad-commit', { hkWraps: twin.hkWraps }, NEWCOMER],
  ['the same while a listed key is awaited', 'no-key', { hkWraps: awaited }, NEWCOMER],
  ['a wrap of another edit', 'no-key', { wrap: seal({ kind: 'edit', editSeq: 1 }).wrap, hkWraps: [] }],
  ['a sixth history wrap', 'not-for-device', { hkWraps: sixth }, NEWCOMER],
  [
    'a reply to an outsider',
    'bad-payload',
    seal({ payload: { ...payload, replyTo: { fromUserId: 'cleo', uuid: message.uuid } } }),
  ],
])('%s: %s', async (_, reason, change, context) => {
  const result = await open({ ...envelope, ...change }, context)
  expect(result).toMatchObject({ ok: false, reason })
  // A refusal must not carry the content along, even when decryption itself succeeded, as it does
  // in the reply row.
  expect(result).not.toHaveProperty('payload')
})

/**
 * Both replace one signed head by a value that no pin recorded for that epoch. The message is
 * sealed and signed with it, so the signature holds and only the comparison with the pins can
 * notice.
 */
const otherFrom = { heads: { ...heads, from: ZERO_HASH_B64 } }
const otherTo = { heads: { ...heads, to: ZERO_HASH_B64 } }
const toOther = (epoch: number) => ({ to: { ...to, aikPub: otherAik, epoch } })
/**
 * Lists the other identity both as a held key and as a held roster, so the header's choice of it
 * is known and raises no audience warning.
 */
const leftOther = ownWith({ heldAiks: [{ aikPub: otherAik, epoch: 4, rosterHash: '' }], heldRosters: [held] })
const underLeftAik = { from: { ...from, aikPub: otherAik } }
/**
 * The roster was closed by a link and its device has no removal epoch, so the device stands in
 * good order there. Whether it counts as removed then depends on the newest device list alone.
 */
const carriedOn = [{ ...held, closedByLink: true, devices: [{ ...deviceEntry(benPc, 1), removedEpoch: 0 }] }]
/**
 * The device is still in the peer's list, but the walk under way names it as dropped. That is
 * enough for the warning.
 */
const dropping = peerWith({ side: { links: [], hop: 0, held: [], at: 1, dropped: [benPc.sdId] } })
/**
 * Swaps the account ids and the pins, so the message counts as the reader's own. The device id and
 * the unwrap functions stay as they were, which is why it still opens.
 */
const asBen = { myUserId: 'ben', peerId: 'ada', pins: { own: peer, peer: own } }

// The fourth column is the exact list of warnings, in the order in which warningsOf checks them.
// The fifth is what the audit holds beyond an empty alert list. Version 1 rows leave it out, since
// those messages get no audit at all.
test.each<[string, Partial<MessageToSeal>, Partial<OpenContext>, string[], object?]>([
  ['ten minutes apart', {}, { rowAt: NOW - 600_000 }, [], {}],
  ['more than that', {}, { rowAt: NOW + 600_001 }, ['skew'], {}],
  ['version 1 between version-2 chains', { heads: undefined }, {}, ['downgrade']],
  ['version 1 from before the upgrade', { heads: undefined }, peerWith({ v2: undefined }), []],
  ['an unlisted reader', { audience: [...message.audience, deviceEntry(stranger, 1)] }, {}, ['audience'], {}],
  ['another head of the peer', otherFrom, {}, ['split-view'], { taintPeer: true }],
  ['the same from a removed device', otherFrom, benRemoved, ['removed-device', 'split-view'], {}],
  ['a device that was carried on', underLeftAik, peerWith({ heldRosters: carriedOn }), [], {}],
  [
    'one that a later reset dropped',
    underLeftAik,
    peerWith({ heldRosters: carriedOn, devices: [] }),
    ['removed-device'],
    {},
  ],
  ['one that a reset under way drops', {}, dropping, ['removed-device'], {}],
  ['another own head', otherTo, {}, ['split-view'], { alerts: ['shown-other-list'] }],
  ['an own epoch ahead', { to: { ...to, epoch: 3 } }, {}, [], { ownFetch: true }],
  ['the same after a fetch', { to: { ...to, epoch: 3 } }, { ownFetched: true }, [], { alerts: ['shown-other-list'] }],
  ['an unknown own identity', toOther(1), {}, ['audience'], { ownFetch: true }],
  ['the same in an old row', toOther(1), { ownFetched: true }, ['audience'], {}],
  ['the same live', toOther(1), { ownFetched: true, rowIsNew: true }, ['audience'], { alerts: ['unknown-own-aik'] }],
  ['a left identity past its end', toOther(5), leftOther, [], { alerts: ['peer-on-old-keys'] }],
  ['an own device on another own head', otherFrom, asBen, [], { alerts: ['own-head-differs'] }],
  ['an own device on another head of the peer', otherTo, asBen, ['split-view'], {}],
])('warnings and audit for %s', async (_, change, context, warnings, audit) => {
  const result = await open(seal(change), context)
  expect(result).toMatchObject({ ok: true, warnings })
  // With no expected audit this compares against undefined, so a version 1 message that suddenly
  // gained one would fail.
  expect(result.audit).toEqual(audit && { alerts: [], ...audit })
})

describe('the writer refuses', () => {
  // A decoded header is a valid starting point with heads and version 2, so each row breaks just
  // the rule it names. Where two rules could fail, the one that is checked first decides the
  // message.
  const { header } = decodeHeaderB64(envelope.header)
  test.each<[string, Partial<MessageHeader>]>([
    ['head hashes vs version', { version: 1 }],
    ['head hashes vs version', { to }],
    ['editSeq/kind', { editSeq: 1 }],
    ['editSeq/kind', { kind: 'edit' }],
    ['to self', { to: { ...header.to, userId: 'ben' } }],
    ['epoch', { to: { ...header.to, epoch: 0 } }],
    ['audience size', { audience: Array.from({ length: 33 }, newMessageUuid) }],
    ['audience dup', { audience: [adaPc.sdId, adaPc.sdId] }],
    ['sender not in audience', { audience: [adaPc.sdId] }],
    ['toAikPub not acceptable', { to: { ...header.to, aikPub: ZERO_HASH_B64 } }],
  ])('a header: %s', (message, change) => {
    expect(() => encodeHeader({ ...header, ...change })).toThrow(
      expect.objectContaining({ kind: 'bad-envelope', message }),
    )
  })

  // All rows are encoded as version 1, whose text limit lets 2001 letters fail. The byte order
  // mark and the lone surrogate are refused because such text does not come back unchanged from
  // UTF-8.
  test.each<[string, Partial<MessagePayload>, 'send' | 'control']>([
    ['text', { text: ' \n' }, 'send'],
    ['text', { text: 'a'.repeat(2001) }, 'send'],
    ['text', { text: '\uFEFFa' }, 'send'],
    ['text', { text: 'a\uD800' }, 'send'],
    ['text', {}, 'control'],
    ['control carries content', { text: '', forwardedFrom: 'Cleo' }, 'control'],
    ['forwardedFrom', { forwardedFrom: '' }, 'send'],
  ])('a payload (%#): %s', (message, change, kind) => {
    expect(() => encodePayload({ ...payload, ...change }, kind, 1)).toThrow(expect.objectContaining({ message }))
  })

  test('a key that everyone could open, and two history wraps for one owner', () => {
    expect(() => seal({ audience: [{ sdId: from.sdId, xPub: b64u(new Uint8Array(32)) }] })).toThrow('xPub')
    const wrapTo = { userId: 'ada', hkPub: adaHk.hkPub }
    // The same owner twice is refused, even though both entries name the same key.
    expect(() => seal({ hkWrapsTo: [wrapTo, wrapTo] })).toThrow('one HK wrap per owner')
  })
})

/**
 * A device listed from epoch 2 and removed at 4. It counts as listed at epochs 2 and 3, and no
 * longer at 4 itself.
 */
const goneAt = (sdId: string) => ({ ...deviceEntry(benPc, 2), sdId, removedEpoch: 4 })
/**
 * The made-up ids never match the device that is looked up, so only the length of the list
 * matters. At 63 entries a miss still means 'not-listed'; at 64 it becomes 'forgotten', as the
 * entry may have been pushed out.
 */
const manyGone = (count: number) => ({
  devices: [],
  removed: Array.from({ length: count }, (_, at) => goneAt(`${at}`)),
})
const every = (kind: string) => Array.from({ length: 5 }, () => kind).join(' ')

// Each expected string holds one kind for each epoch from 1 to 5. The pin stands at epoch 4, so
// epoch 5 of the current identity is 'stale'. For a left identity that ended at 4, epoch 5 is
// 'earlier', or 'not-listed' once a link closed it.
test.each<[string, Partial<RosterPin>, string]>([
  [ben.aikPub, { devices: [deviceEntry(benPc, 2)] }, 'not-listed listed listed listed stale'],
  [ben.aikPub, { devices: [], removed: [goneAt(benPc.sdId)] }, 'not-listed listed listed not-listed stale'],
  [ben.aikPub, manyGone(63), 'not-listed not-listed not-listed not-listed stale'],
  [ben.aikPub, manyGone(64), 'forgotten forgotten forgotten forgotten stale'],
  [ben.aikPub, { partial: true }, every('stale')],
  [ben.aikPub, { pendingChange: { fromAikPub: otherAik, linked: true, wasVerified: false, at: 1 } }, every('pending')],
  [otherAik, { heldRosters: [held] }, 'not-listed listed listed not-listed earlier'],
  [
    otherAik,
    { heldRosters: [{ ...held, devices: [], truncated: true, closedByLink: true }] },
    'forgotten forgotten forgotten forgotten not-listed',
  ],
  [otherAik, { heldAiks: [{ aikPub: otherAik, epoch: 0, rosterHash: '' }] }, every('earlier')],
])('a device at epochs 1 to 5 (%#)', (aikPub, change, kinds) => {
  const pin = { ...peer, epoch: 4, ...change }
  expect([1, 2, 3, 4, 5].map((epoch) => deviceAt(pin, aikPub, epoch, benPc.sdId).kind).join(' ')).toBe(kinds)
})

test('during a side walk a sender leaves out the dropped devices and uses the new history key', () => {
  // startHkPub takes the place of the history key in the pin for as long as the side walk lasts.
  // The second expectation shows the pin's own key without one.
  const side = { links: [], hop: 0, held: [], at: 1, dropped: ['stolen'], startHkPub: 'new' }
  expect(pinSendView({ ...own, side })).toEqual({ dropped: new Set(['stolen']), hkPub: 'new' })
  expect(pinSendView(own)).toEqual({ dropped: new Set(), hkPub: adaHk.hkPub })
})

test('a peer keeps only the newest dismissal of a vouched change', () => {
  const pin = { ...peer, vouched: { fromAikPub: 'K', at: 2 } }
  // Of the stored entries, both dismissals for this peer go, including the one equal to the new
  // key. The plain entry and the other peer's dismissal stay.
  const stored = ['ben', 'ben#vouched:J:1', 'ben#vouched:K:2', 'cleo#vouched:J:1']
  expect(stored.filter((entry) => keepLineDismissal(entry, `ben#${vouchedLineKey(pin)}`))).toEqual([
    'ben',
    'cleo#vouched:J:1',
  ])
  // A verified pin yields no key, so there is no line to dismiss.
  expect(vouchedLineKey({ ...pin, verified: true })).toBeNull()
})
