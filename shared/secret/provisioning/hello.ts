// The newcomer's frame: version | nPub | nXPub | nEdPub | label | platform | MAC | signature. The MAC proves the run
// secret and the signature the device key, both over the transcript.

import { ed25519 } from '@noble/curves/ed25519.js'
import { bytesEqual, concat, lp, u8, utf8Strict } from '../bytes.ts'
import { isSecretLabel } from '../device-label.ts'
import { orNull } from '../error.ts'
import { sdIdOf } from '../keys.ts'
import { LABEL_HELLO_SIG } from '../labels.ts'
import { HASH_BYTES, KEY_BYTES, SIG_BYTES } from '../limits.ts'
import { platformCode, platformFromCode } from '../platform.ts'
import { Reader } from '../reader.ts'
import { signCtx, verifyCtx } from '../signature.ts'
import { demand, frameB64, frameBytes, PROVISION_FRAME_V2, PROVISION_FRAME_VERSION } from './frame.ts'
import { helloMac, helloMacV2, type ProvisionEphemeral } from './run-keys.ts'
import type { Newcomer, ProvisionFlow, Ticketed } from './transcript.ts'
import { provisionTranscript, provisionTranscriptV2 } from './transcript.ts'

/**
 * Builds the newcomer's hello and checks it on the approver's side, with one byte layout for both
 * versions. Each side computes the transcript itself: the newcomer from its run, the approver from
 * its own run and the values in the hello. If the two differ in anything the transcript covers,
 * the MAC and the signature fail. Both sides get the transcript back and need it again for the key
 * frames. Version 1 travels as text, version 2 as bytes.
 */
const BYTES_BESIDE_LABEL = 1 + 3 * KEY_BYTES + 2 + 1 + HASH_BYTES + SIG_BYTES

export interface Hello extends Newcomer {
  mac: Uint8Array
  sig: Uint8Array
}

export interface ApproverRun {
  flow: ProvisionFlow
  userId: string
  aSdId: string
  eph: ProvisionEphemeral
  secret: Uint8Array
}

/**
 * `eph` is the newcomer's own key pair here, so `nPub` is left out and taken from `eph.pub`. In an
 * approver's run `eph.pub` is `aPub` instead.
 */
export interface NewcomerRun extends ApproverRun, Omit<Newcomer, 'nPub'> {
  aPub: Uint8Array
  nEdSk: Uint8Array
}

interface Proven {
  nSdId: string
  transcript: Uint8Array
}

function helloBytes(version: number, { nPub, nXPub, nEdPub, label, platform, mac, sig }: Hello): Uint8Array {
  // The reader applies the same rule, so a label that the approver would refuse is not sent.
  demand(isSecretLabel(label), 'label')
  return concat(u8(version), nPub, nXPub, nEdPub, lp(label), u8(platformCode(platform)), mac, sig)
}

function readHello(version: number, bytes: Uint8Array): Hello {
  // The minimum length guarantees that the three keys and the label's length field can be read.
  demand(bytes[0] === version && bytes.length >= BYTES_BESIDE_LABEL, 'hello')
  const reader = new Reader(bytes.subarray(1), 'bad-provision')
  // Properties are evaluated in the order written, which must be the order of the bytes in
  // `helloBytes`; the same holds for the MAC and the signature below.
  const keys = { nPub: reader.take(KEY_BYTES), nXPub: reader.take(KEY_BYTES), nEdPub: reader.take(KEY_BYTES) }
  const labelBytes = reader.u16()
  // Equality refuses trailing bytes as well as a short frame: a label of 10 bytes needs exactly 10
  // more than `BYTES_BESIDE_LABEL`. `bytes` still includes the version byte, which the constant
  // counts too.
  demand(bytes.length === BYTES_BESIDE_LABEL + labelBytes, 'hello length')
  const label = utf8Strict(reader.take(labelBytes), 'bad-provision')
  demand(isSecretLabel(label), 'hello label')
  const platform = platformFromCode(reader.u8())
  return { ...keys, label, platform, mac: reader.take(HASH_BYTES), sig: reader.take(SIG_BYTES) }
}

const encodeHello = (hello: Hello): string => frameB64(helloBytes(PROVISION_FRAME_VERSION, hello))
const encodeHelloV2 = (hello: Hello): Uint8Array => helloBytes(PROVISION_FRAME_V2, hello)
export const decodeHello = (data: unknown): Hello => readHello(PROVISION_FRAME_VERSION, frameBytes(data))

function helloOf({ eph, nXPub, nEdPub, nEdSk, label, platform }: NewcomerRun, transcript: Uint8Array, mac: Uint8Array) {
  return { nPub: eph.pub, nXPub, nEdPub, label, platform, mac, sig: signCtx(nEdSk, LABEL_HELLO_SIG, transcript) }
}

export function newcomerHello(run: NewcomerRun): { data: string; transcript: Uint8Array } {
  const transcript = provisionTranscript({ ...run, nPub: run.eph.pub })
  // With a mismatched pair the approver would check the signature against a key that didn't make
  // it, so the error is raised here, where its cause is known.
  demand(bytesEqual(ed25519.getPublicKey(run.nEdSk), run.nEdPub), 'device key mismatch')
  return { data: encodeHello(helloOf(run, transcript, helloMac(run.flow, run.secret, transcript))), transcript }
}

export function newcomerHelloV2(run: NewcomerRun & Ticketed): { frame: Uint8Array; transcript: Uint8Array } {
  const transcript = provisionTranscriptV2({ ...run, nPub: run.eph.pub })
  return { frame: encodeHelloV2(helloOf(run, transcript, helloMacV2(run.flow, run.secret, transcript))), transcript }
}

/**
 * The MAC comes first, so a signature is verified only for a hello whose sender knew the run
 * secret.
 */
const proves = (hello: Hello, transcript: Uint8Array, mac: Uint8Array) =>
  bytesEqual(hello.mac, mac) && verifyCtx(hello.nEdPub, hello.sig, LABEL_HELLO_SIG, transcript)

/** Null for a wrong MAC or signature; a malformed hello throws. */
export function approverCheckHello(run: ApproverRun, data: unknown): (Proven & { hello: Hello }) | null {
  const hello = decodeHello(data)
  // The approver's own key goes in as `aPub`, while the newcomer's keys, label and platform come
  // from the hello under test.
  const transcript = provisionTranscript({ ...run, aPub: run.eph.pub, ...hello })
  if (!proves(hello, transcript, helloMac(run.flow, run.secret, transcript))) return null
  // The frame carries no device id. It is derived from the key that has just verified the
  // signature.
  return { hello, nSdId: sdIdOf(hello.nEdPub), transcript }
}

/** Null for anything but a valid version-2 hello of this run. */
export const approverCheckHelloV2 = (run: ApproverRun & Ticketed, bytes: Uint8Array): (Proven & Newcomer) | null =>
  orNull(() => {
    // A malformed hello throws in `readHello`, and `orNull` turns that into the same null as a
    // failed proof.
    const hello = readHello(PROVISION_FRAME_V2, bytes)
    const transcript = provisionTranscriptV2({ ...run, aPub: run.eph.pub, ...hello })
    if (!proves(hello, transcript, helloMacV2(run.flow, run.secret, transcript))) return null
    // The proofs have done their work by now, so only the newcomer's values are passed on.
    const { mac, sig, ...newcomer } = hello
    return { ...newcomer, nSdId: sdIdOf(hello.nEdPub), transcript }
  })
