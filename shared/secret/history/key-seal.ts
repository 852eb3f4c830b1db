// The keys of one roster, sealed to one of its devices: flags | AIK secret? | HK secret | anchor block?

import { b64u, concat, fromB64, u8, u32be } from '../bytes.ts'
import { ensure, orNull } from '../error.ts'
import { lpId } from '../ids.ts'
import { aikPubOf, hkFromSecret, hkIdOf } from '../keys.ts'
import { CTX_KEYSEAL_AAD, CTX_KEYSEAL_INFO } from '../labels.ts'
import {
  KEY_BYTES,
  SEAL_OVERHEAD,
  SECRET_ANCHOR_BLOCK_MIN_BYTES,
  SECRET_HK_ID_BYTES,
  SECRET_KEY_SEAL_MAX_BYTES,
  SECRET_LINK_BYTES,
  SECRET_SDID_BYTES,
} from '../limits.ts'
import { Reader } from '../reader.ts'
import type { SecretRosterV2 } from '../roster/types.ts'
import { KEY_SEAL_VERSION, openFrom, sealedBytes, sealTo } from '../seal.ts'
import { type AnchorBlock, encodeAnchorBlock, readAnchorBlock, walkLinks } from './links.ts'

const FLAG_AIK = 1
const FLAG_ANCHOR = 2
const FORMAT = [CTX_KEYSEAL_INFO, CTX_KEYSEAL_AAD] as const

/** The roster that a seal belongs to, and the device that it is for. */
interface KeySealTarget {
  userId: string
  aikPub: string
  epoch: number
  hkId: string
  sdId: string
}

export interface KeySealContents {
  hkSk: Uint8Array
  /** Only for a linked start, whose kept devices get the new AIK this way. */
  aikSk?: Uint8Array
  /** Exactly when the roster lists a recovery entry. */
  anchor?: AnchorBlock
}

/** What a seal is judged against. It must come from the verified pin, never from the server. */
export type KeySealRoster = Omit<SecretRosterV2, 'prevHash' | 'devices'>

/** "shape" and "no-open": junk, or for another device. "bad-key": made for this roster, but with wrong keys. */
type OpenedKeySeal = { ok: true; contents: KeySealContents } | { ok: false; reason: 'shape' | 'no-open' | 'bad-key' }

const keySealBind = ({ userId, aikPub, epoch, hkId, sdId }: KeySealTarget) =>
  concat(
    lpId(userId),
    fromB64(aikPub, KEY_BYTES, 'aikPub'),
    u32be(epoch),
    fromB64(hkId, SECRET_HK_ID_BYTES, 'hkId'),
    fromB64(sdId, SECRET_SDID_BYTES, 'sdId'),
  )

export function sealKeySeal(target: KeySealTarget, xPub: string, { hkSk, aikSk, anchor }: KeySealContents): string {
  const secrets = aikSk ? [aikSk, hkSk] : [hkSk]
  const lengthsFit = secrets.every((secret) => secret.length === KEY_BYTES)
  ensure(lengthsFit, 'bad-input', 'key seal secret length')
  const flags = (aikSk ? FLAG_AIK : 0) | (anchor ? FLAG_ANCHOR : 0)
  const plain = concat(u8(flags), ...secrets, anchor ? encodeAnchorBlock(anchor) : new Uint8Array())
  const sealed = sealTo(KEY_SEAL_VERSION, plain, ...FORMAT, keySealBind(target), fromB64(xPub, KEY_BYTES, 'xPub'))
  plain.fill(0)
  return b64u(sealed)
}

const fitsAnchorBlock = (length: number) =>
  length >= SECRET_ANCHOR_BLOCK_MIN_BYTES && (length - SECRET_ANCHOR_BLOCK_MIN_BYTES) % SECRET_LINK_BYTES === 0

const lengthFits = (length: number) =>
  [1, 2]
    .map((secrets) => length - SEAL_OVERHEAD - 1 - secrets * KEY_BYTES)
    .some((rest) => rest === 0 || fitsAnchorBlock(rest))

const keySealBytes = (text: unknown) => sealedBytes(text, KEY_SEAL_VERSION, SECRET_KEY_SEAL_MAX_BYTES, lengthFits)

export const isKeySealShape = (text: unknown): text is string => keySealBytes(text) !== null

function readContents(plain: Uint8Array): KeySealContents {
  const reader = new Reader(plain, 'bad-seal')
  const flags = reader.u8()
  ensure((flags & ~(FLAG_AIK | FLAG_ANCHOR)) === 0, 'bad-seal', 'unknown flags')
  const contents = {
    ...((flags & FLAG_AIK) !== 0 && { aikSk: reader.take(KEY_BYTES) }),
    hkSk: reader.take(KEY_BYTES),
    ...((flags & FLAG_ANCHOR) !== 0 && { anchor: readAnchorBlock(reader) }),
  }
  reader.end()
  return contents
}

function fitsRoster({ hkSk, aikSk, anchor }: KeySealContents, roster: KeySealRoster): boolean {
  const { userId, aikPub, recovery } = roster
  if (hkFromSecret(hkSk).hkPub !== roster.hk?.hkPub) return false
  if (aikSk && (!roster.linkedStart || roster.restoredStart || b64u(aikPubOf(aikSk)) !== aikPub)) return false
  if (!anchor || !recovery) return !anchor && !recovery
  return anchor.recPub === recovery.recPub && walkLinks(userId, anchor.anchorAikPub, anchor.links) === aikPub
}

export function openKeySeal(seal: unknown, roster: KeySealRoster, sdId: string, xSk: Uint8Array): OpenedKeySeal {
  const bytes = keySealBytes(seal)
  const { hk } = roster
  if (!bytes || !hk) return { ok: false, reason: 'shape' }
  const bind = orNull(() => keySealBind({ ...roster, hkId: hkIdOf(hk.hkPub), sdId }))
  const plain = bind && openFrom(bytes, KEY_SEAL_VERSION, ...FORMAT, bind, xSk)
  if (!plain) return { ok: false, reason: 'no-open' }
  const contents = orNull(() => readContents(plain))
  plain.fill(0)
  return contents && fitsRoster(contents, roster) ? { ok: true, contents } : { ok: false, reason: 'bad-key' }
}
