// The reset links that lead from the AIK at which a recovery key was added to the current one.

import { concat, fromB64, u8 } from '../bytes.ts'
import { ensure } from '../error.ts'
import { HASH_BYTES, KEY_BYTES, SECRET_LINKS_MAX, SIG_BYTES } from '../limits.ts'
import type { Reader } from '../reader.ts'
import { verifyResetLink } from '../roster/account-signatures.ts'

export const TOO_MANY_LINKS = 'too many links'

export interface ResetLink {
  fromAikPub: string
  toAikPub: string
  /** Of the first roster under `toAikPub`. */
  toRosterHash: string
  linkSig: string
}

export interface AnchorBlock {
  recPub: string
  anchorAikPub: string
  anchor: string
  links: readonly ResetLink[]
}

/**
 * The fields have fixed sizes and no lengths between them, 32 + 32 + 32 + 64 = 160 bytes a link,
 * so the order here must stay the same as in `readLink`.
 */
const encodeLink = (link: ResetLink) =>
  concat(
    fromB64(link.fromAikPub, KEY_BYTES, 'fromAikPub'),
    fromB64(link.toAikPub, KEY_BYTES, 'toAikPub'),
    fromB64(link.toRosterHash, HASH_BYTES, 'toRosterHash'),
    fromB64(link.linkSig, SIG_BYTES, 'linkSig'),
  )

const readLink = (reader: Reader): ResetLink => ({
  fromAikPub: reader.b64(KEY_BYTES),
  toAikPub: reader.b64(KEY_BYTES),
  toRosterHash: reader.b64(HASH_BYTES),
  linkSig: reader.b64(SIG_BYTES),
})

/** The AIK that the links end at, each signed by the AIK that it replaced; else null. */
export function walkLinks(userId: string, anchorAikPub: string, links: readonly ResetLink[]): string | null {
  // Tested before the loop, so a long list costs no signature checks.
  if (links.length > SECRET_LINKS_MAX) return null
  let aikPub = anchorAikPub
  for (const { fromAikPub, toAikPub, toRosterHash, linkSig } of links) {
    // Each link must start at the key where the one before it ended. From anchor A, the links A→B
    // and B→C give C, while A→B and C→D give null because C is not B.
    if (fromAikPub !== aikPub || !verifyResetLink(linkSig, userId, fromAikPub, toAikPub, toRosterHash)) return null
    aikPub = toAikPub
  }
  // With no links this is the anchor key itself.
  return aikPub
}

export function encodeAnchorBlock({ recPub, anchorAikPub, anchor, links }: AnchorBlock): Uint8Array {
  // `readAnchorBlock` refuses a higher count, so a longer block could be written but not read
  // back.
  ensure(links.length <= SECRET_LINKS_MAX, 'bad-input', TOO_MANY_LINKS)
  return concat(
    fromB64(recPub, KEY_BYTES, 'recPub'),
    fromB64(anchorAikPub, KEY_BYTES, 'anchorAikPub'),
    fromB64(anchor, HASH_BYTES, 'anchor'),
    u8(links.length),
    ...links.map(encodeLink),
  )
}

export function readAnchorBlock(reader: Reader): AnchorBlock {
  // The properties are evaluated from left to right, and that is the order of the bytes, so they
  // can't be rearranged.
  const keys = { recPub: reader.b64(KEY_BYTES), anchorAikPub: reader.b64(KEY_BYTES), anchor: reader.b64(HASH_BYTES) }
  const count = reader.u8()
  // The count byte can say up to 255, so it is tested before any link is read.
  ensure(count <= SECRET_LINKS_MAX, 'bad-seal', TOO_MANY_LINKS)
  return { ...keys, links: reader.list(count, readLink) }
}
