/*
 * Holds the secret-chat code to the fixed values in vectors.json, from labels and size limits
 * through keys, signatures and rosters to messages, seals and printed codes. The recorded secrets
 * become keys once at the top and the tests share them, so one changed secret or record touches
 * several tests. Values that come out the same each time are made again and compared; sealed ones
 * are opened, and one is also sealed anew with its randomness fixed.
 */
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import { b64UrlToBytes as bytes } from '../base64url.ts'
import { b64Bytes, b64u, compareBytes, concat, lp, u32be, utf8, utf8Strict } from './bytes.ts'
import { openHkBundleEntries } from './history/bundle.ts'
import { openKeySeal } from './history/key-seal.ts'
import { aikPubOf, isAcceptableSigningPub, isCanonicalX25519Pub, secretDeviceKeysFrom } from './keys.ts'
import * as labels from './labels.ts'
import * as limits from './limits.ts'
import { openHkWrap, openMessageKey } from './message/content-key.ts'
import { decodeHeaderB64, encodeHeader } from './message/header.ts'
import { openMessage } from './message/open-message.ts'
import { encodePayload } from './message/payload.ts'
import { ctHashB64, envelopeDigest, signMessage } from './message/signature.ts'
import { emptyPin } from './pins/stored.ts'
import { openRecoveryBlob } from './recovery/blob.ts'
import { encodeRecoveryCode } from './recovery/code.ts'
import { deriveRecoveryKeys, signRestoreAuth, verifyRestoreAuth } from './recovery/keys.ts'
import * as signatures from './roster/account-signatures.ts'
import { decodeRoster, decodeRosterV2 } from './roster/decode.ts'
import { openAnyRoster, signRoster, signRosterV2 } from './roster/signed.ts'
import { deviceFingerprint, safetyNumber, safetyScanQr, safetyScanQrMatches } from './safety.ts'
import { sealTo, sharedSecret } from './seal.ts'
import { verifyCtx } from './signature.ts'
import vectors from './vectors.json' with { type: 'json' }

const { secrets, seals, rosterV1, rosterV2, messageV1, messageV2 } = vectors
/**
 * The reset link, the restore signature and the recovery blob below are all checked against this
 * `prevHash` as their roster hash, so this record can't change without them.
 */
const { userId, aikPub, prevHash } = rosterV1.record
const { uuid, editSeq, to: peer } = messageV1.record
const device = secretDeviceKeysFrom(bytes(secrets.xSk), bytes(secrets.edSk))
const [aik, hk, ck] = [bytes(secrets.aik), bytes(secrets.hk), bytes(secrets.ck)]
const recovery = deriveRecoveryKeys(bytes(secrets.rk), userId)

test('the labels never change, and no two are alike', () => {
  expect({ ...labels }).toMatchObject(vectors.labels)
  // Takes in every exported label, also one that the vectors don't list, which `toMatchObject`
  // lets pass. A signature covers its label, so two equal labels would let it count for another
  // purpose.
  const texts = Object.values(labels)
  expect(new Set(texts).size).toBe(texts.length)
})

test('the computed sizes are those that other clients hold', () => {
  // The sizes hang together: 6344 payload bytes and 16 more make 6360, which is 8480 characters of
  // unpadded base64. Likewise 150 346 and 16 make 150 362, which rounds up to 200 483.
  expect({ ...limits }).toMatchObject({
    SECRET_ROSTER_B64_MAX: 5707,
    SECRET_ROSTER_V2_B64_MAX: 5882,
    SECRET_HEADER_MAX_BYTES: 935,
    SECRET_HEADER_V2_MAX_BYTES: 999,
    SECRET_PAYLOAD_MAX_BYTES: 6344,
    SECRET_PAYLOAD_V2_MAX_BYTES: 150_346,
    SECRET_CT_B64_MIN: 23,
    SECRET_CT_B64_MAX: 8480,
    SECRET_CT_V2_B64_MAX: 200_483,
    SECRET_KEY_SEAL_MAX_BYTES: 2783,
    SECRET_HK_BUNDLE_MAX_BYTES: 98_367,
    SECRET_RECOVERY_BLOB_MAX_BYTES: 2949,
  })
})

test('keys agree with RFC 8032 and RFC 7748', () => {
  const { rfc8032, rfc7748 } = vectors
  const keys = secretDeviceKeysFrom(hexToBytes(rfc7748.sk), hexToBytes(rfc8032.sk))
  const shared = sharedSecret(keys.xSk, hexToBytes(rfc7748.other))
  expect([keys.edPub, keys.xPub, shared].map(bytesToHex)).toEqual([rfc8032.pub, rfc7748.pub, rfc7748.shared])
})

test('edge keys are refused, also when asked again', () => {
  const { smallOrder, notCanonical, canonical } = vectors.x25519
  // Each key is asked about twice, so a verdict remembered from the first round, if there is one,
  // must be a refusal too.
  const twice = [...vectors.refusedEd25519, ...vectors.refusedEd25519]
  expect(twice.filter((key) => isAcceptableSigningPub(hexToBytes(key)))).toEqual([])
  const xKeys = [...smallOrder, ...notCanonical, ...canonical]
  expect(xKeys.filter((key) => isCanonicalX25519Pub(hexToBytes(key)))).toEqual(canonical)
  for (const key of smallOrder.map(hexToBytes)) {
    expect(() => sharedSecret(hk, key)).toThrow()
    // X25519 ignores the top bit of the last byte, so setting it spells the same small-order point
    // in another way, and that must be refused as well.
    expect(() => sharedSecret(hk, key.with(31, (key[31] ?? 0) | 0x80))).toThrow()
  }
})

test.each(vectors.signatures)('the verdict on $about', ({ pub, sig, valid }) => {
  expect(verifyCtx(bytes(pub), bytes(sig), labels.CTX_CLAIM, utf8('edge'))).toBe(valid)
  // The same bytes under another label must fail, even where the signature is valid for a claim,
  // because `verifyCtx` puts the label before the message.
  expect(verifyCtx(bytes(pub), bytes(sig), labels.CTX_VETO, utf8('edge'))).toBe(false)
})

test('base64url and UTF-8 have one spelling', () => {
  expect(vectors.refusedBase64url.filter((text) => b64Bytes(text, 16))).toEqual([])
  for (const hex of vectors.refusedUtf8) expect(() => utf8Strict(hexToBytes(hex))).toThrow('not UTF-8')
})

test('rosters of both versions, sorted by bytes and not by text', () => {
  const [first = '', second = ''] = rosterV1.record.devices.map(({ sdId }) => sdId)
  // Base64url text doesn't sort as its bytes do: "A" means 0 and "0" means 52, yet "0" comes first
  // as text. These two ids must disagree in that way, or the loop below couldn't tell one sorting
  // from the other.
  expect([compareBytes(bytes(first), bytes(second)) < 0, first < second]).toEqual([true, false])
  for (const { record, signed, hash } of [rosterV1, rosterV2]) {
    const opened = openAnyRoster(signed, userId)
    expect([opened.roster, opened.hash]).toEqual([record, hash])
    const devices = opened.roster.devices.toReversed()
    // The devices go in backwards and the signed roster must still match, so signing has to put
    // them in order itself. Comparing signatures works because Ed25519 gives the same one for the
    // same key and message.
    expect(
      opened.version === 1
        ? signRoster({ ...opened.roster, devices }, aik)
        : signRosterV2({ ...opened.roster, devices }, aik),
    ).toEqual(signed)
  }
})

test('the signatures of an account', () => {
  const { sessionId, nonce, resetId, ts, link, claim, veto, resetCheck, restore } = vectors.account
  const oldAik = bytes(secrets.oldAik)
  // Four keys sign here: the old AIK the link, the device the claim, the current AIK the veto and
  // the reset check, and the recovery key the restore.
  expect([
    signatures.signResetLink(oldAik, userId, aikPub, prevHash),
    signatures.signClaim(device.edSk, userId, sessionId, device.sdId, nonce),
    signatures.signVeto(aik, userId, resetId),
    signatures.signResetCheck(aik, userId, ts),
    signRestoreAuth(recovery.recAuthSk, userId, sessionId, nonce, prevHash),
  ]).toEqual([link, claim, veto, resetCheck, restore])
  const verdicts = (user: string) => [
    signatures.verifyResetLink(link, user, b64u(aikPubOf(oldAik)), aikPub, prevHash),
    signatures.verifyClaim(claim, b64u(device.edPub), user, sessionId, device.sdId, nonce),
    signatures.verifyVeto(veto, aikPub, user, resetId),
    signatures.verifyResetCheck(resetCheck, aikPub, user, ts),
    verifyRestoreAuth(restore, recovery.recAuthPub, user, sessionId, nonce, prevHash),
  ]
  expect(verdicts(userId)).not.toContain(false)
  // Only the user id differs from the passing calls, so each of the five signatures must cover it,
  // and an empty id is no wildcard.
  expect([...verdicts('ben'), ...verdicts('')]).not.toContain(true)
})

test.each([[1, messageV1] as const, [2, messageV2] as const])('a message of version %i', async (version, message) => {
  const { header, bytes: headerBytes } = decodeHeaderB64(message.header)
  expect(header).toEqual(message.record)
  // A reversed audience must encode to the same header, so the order in which a caller lists
  // devices can't change what is signed.
  expect(b64u(encodeHeader({ ...header, audience: header.audience.toReversed() }))).toBe(message.header)
  expect(b64u(encodePayload(vectors.payload, 'edit', version))).toBe(message.payload)
  expect(signMessage(device.edSk, headerBytes, bytes(ctHashB64(message.ct)))).toBe(message.sig)
  expect(envelopeDigest(message)).toBe(message.digest)

  const { devices, epoch } = decodeRoster(bytes(rosterV1.signed.roster))
  const pins = { own: { ...emptyPin(userId, aikPub, 0), devices, epoch } }
  // The reader is the device whose key signed above, so the pin of the own account is enough, with
  // its devices taken from the version 1 roster for both message versions.
  const thread = { myUserId: userId, peerId: peer.userId, mySdId: device.sdId, rowAt: header.sentAt, pins }
  // `unwrap` hands over the content key directly, so a failure here doesn't come from opening the
  // wrap; the next test covers that.
  const opened = await openMessage({ ...message, wrap: seals.messageKey }, { ...thread, unwrap: async () => ck })
  expect(opened).toMatchObject({ ok: true, payload: vectors.payload })
})

test('one seal of each version', () => {
  const bind = concat(lp(userId), bytes(uuid), u32be(editSeq), bytes(device.sdId))
  // With the ephemeral key and the nonce given, the seal is the same on each run and can be
  // compared as text.
  const fixed = { ephSecretKey: bytes(secrets.ephemeral), nonce: bytes(messageV1.record.nonce) }
  const wrap = sealTo(3, ck, labels.CTX_MSG_WRAP_INFO, labels.CTX_MSG_WRAP_AAD, bind, device.xPub, fixed)
  expect(b64u(wrap)).toBe(seals.messageKey)
  expect(openMessageKey(seals.messageKey, userId, uuid, editSeq, device.sdId, device.xSk)).toEqual(ck)
  expect(openHkWrap(seals.historyKey, userId, uuid, editSeq, peer.userId, hk)).toEqual(ck)
  expect(
    openKeySeal(seals.keySeal, decodeRosterV2(bytes(rosterV2.signed.roster)), device.sdId, device.xSk),
  ).toMatchObject({
    contents: { hkSk: hk, anchor: { links: [{ linkSig: vectors.account.link }] } },
  })
  expect(openHkBundleEntries(seals.bundle, userId, hk, device.sdId)).toEqual({
    ok: true,
    entries: [{ hkId: vectors.oldHkId, sk: bytes(secrets.oldHk) }],
  })
  expect(openRecoveryBlob(seals.recoveryBlob, userId, recovery)).toMatchObject({
    contents: { aikSk: aik, hkSk: hk, epoch: 3, rosterHash: prevHash },
  })
})

test('the recovery code, the safety number and the device numbers', () => {
  const me = { userId, aikPub }
  expect(encodeRecoveryCode(bytes(secrets.rk))).toBe(vectors.recoveryCode)
  expect(safetyNumber(me, peer).join(' ')).toBe(vectors.safety.number)
  expect(safetyNumber(peer, me).join(' ')).toBe(vectors.safety.number)
  expect(() => safetyNumber(me, { ...peer, userId })).toThrow('safety number parties')
  expect(safetyScanQr(me, peer)).toBe(vectors.safety.scan)
  expect(safetyScanQrMatches(vectors.safety.scan, peer, me)).toBe(true)
  expect(safetyScanQrMatches(vectors.safety.scan, me, peer)).toBe(false)
  expect(deviceFingerprint(b64u(device.edPub)).join(' ')).toBe(vectors.safety.device)
})
