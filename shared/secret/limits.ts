// Sizes and times of the secret chats. The byte counts follow the layouts, field by field.

import { b64UrlLength } from '../base64url.ts'
import { MAX_LONG_TEXT_LEN, MAX_TEXT_LEN } from '../limits.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

export const KEY_BYTES = 32
export const HASH_BYTES = 32
export const SIG_BYTES = 64
export const NONCE_BYTES = 12
/** The `secretNonce` that the service gives each connection. */
export const CONNECTION_NONCE_BYTES = 32
const TAG_BYTES = 16
export const U32_MAX = 0xffff_ffff
/** Version, ephemeral key, nonce and tag. */
export const SEAL_OVERHEAD = 1 + KEY_BYTES + NONCE_BYTES + TAG_BYTES

export const SECRET_USER_ID_MAX = 128
const USER_ID_FIELD = 2 + SECRET_USER_ID_MAX
export const SECRET_SDID_BYTES = 16
export const SECRET_SDID_B64_LEN = b64UrlLength(SECRET_SDID_BYTES)
export const SECRET_KEY_B64_LEN = b64UrlLength(KEY_BYTES)
export const SECRET_SIG_B64_LEN = b64UrlLength(SIG_BYTES)
export const SECRET_UUID_BYTES = 16
export const SECRET_HK_ID_BYTES = 16
export const SECRET_MAX_DEVICES = 16
/** In code points. */
export const SECRET_DEVICE_LABEL_MAX = 40
const DEVICE_MAX_BYTES = 16 + 32 + 32 + (2 + 4 * SECRET_DEVICE_LABEL_MAX) + 1 + 8 + 4
export const SECRET_ROSTER_MAX_BYTES = 1 + USER_ID_FIELD + 32 + 4 + 32 + 1 + SECRET_MAX_DEVICES * DEVICE_MAX_BYTES
export const SECRET_ROSTER_B64_MAX = b64UrlLength(SECRET_ROSTER_MAX_BYTES)
/** Adds `via` for each device, the flags, the history entry and the recovery entry. */
export const SECRET_ROSTER_V2_MAX_BYTES = SECRET_ROSTER_MAX_BYTES + SECRET_MAX_DEVICES + 1 + 37 + 77
export const SECRET_ROSTER_V2_B64_MAX = b64UrlLength(SECRET_ROSTER_V2_MAX_BYTES)
export const SECRET_CHAIN_PAGE = 16
export const SECRET_LINKS_MAX = 16
export const SECRET_LINK_BYTES = 2 * KEY_BYTES + HASH_BYTES + SIG_BYTES
export const SECRET_RESET_ID_MAX = 64
export const SECRET_RESET_DELAY_MS = 72 * HOUR_MS
/** How long past a reset's landing time a veto is still sent. */
export const SECRET_RESET_HOLD_MAX_MS = DAY_MS
/** A device that wasn't seen for longer doesn't hold back the upgrade to version 2. */
export const SECRET_UPGRADE_STALE_MS = 14 * DAY_MS

export const SECRET_AUDIENCE_MAX = 2 * SECRET_MAX_DEVICES
export const SECRET_MSG_WRAP_BYTES = SEAL_OVERHEAD + KEY_BYTES
export const SECRET_MSG_WRAP_B64_LEN = b64UrlLength(SECRET_MSG_WRAP_BYTES)
export const SECRET_TEXT_MAX = MAX_TEXT_LEN
export const SECRET_TEXT_V2_MAX = MAX_LONG_TEXT_LEN
export const SECRET_FORWARD_NAME_MAX = 64
export const SECRET_HEADER_MAX_BYTES =
  30 + (USER_ID_FIELD + 16 + 32 + 4) + (USER_ID_FIELD + 32 + 4) + (1 + SECRET_AUDIENCE_MAX * 16) + NONCE_BYTES + 32
export const SECRET_HEADER_B64_MAX = b64UrlLength(SECRET_HEADER_MAX_BYTES)
export const SECRET_HEADER_V2_MAX_BYTES = SECRET_HEADER_MAX_BYTES + 2 * HASH_BYTES
export const SECRET_HEADER_V2_B64_MAX = b64UrlLength(SECRET_HEADER_V2_MAX_BYTES)
/** Version, flags, reply and forwarded-from name. A UTF-16 unit takes at most three bytes. */
const PAYLOAD_BESIDE_TEXT = 1 + 1 + (USER_ID_FIELD + SECRET_UUID_BYTES) + (2 + 3 * SECRET_FORWARD_NAME_MAX)
export const SECRET_PAYLOAD_MAX_BYTES = PAYLOAD_BESIDE_TEXT + 2 + 3 * SECRET_TEXT_MAX
export const SECRET_PAYLOAD_V2_MAX_BYTES = PAYLOAD_BESIDE_TEXT + 4 + 3 * SECRET_TEXT_V2_MAX
export const SECRET_CT_B64_MIN = b64UrlLength(1 + TAG_BYTES)
export const SECRET_CT_B64_MAX = b64UrlLength(SECRET_PAYLOAD_MAX_BYTES + TAG_BYTES)
export const SECRET_CT_V2_B64_MAX = b64UrlLength(SECRET_PAYLOAD_V2_MAX_BYTES + TAG_BYTES)
/** A signed time further than this from the server's time of the row is flagged. */
export const SECRET_SENT_AT_SKEW_MS = 10 * 60_000
export const SECRET_LIMITS_LINE_REMEMBERED = 200
export const SECRET_BACKFILL_BATCH = 32

/** History-key wraps that one envelope brings to a device. */
export const SECRET_HK_WRAPS_MAX = 5
export const SECRET_ANCHOR_BLOCK_MIN_BYTES = 3 * 32 + 1
const SECRET_ANCHOR_BLOCK_MAX_BYTES = SECRET_ANCHOR_BLOCK_MIN_BYTES + SECRET_LINKS_MAX * SECRET_LINK_BYTES
export const SECRET_KEY_SEAL_MAX_BYTES = SEAL_OVERHEAD + 1 + 2 * KEY_BYTES + SECRET_ANCHOR_BLOCK_MAX_BYTES
export const SECRET_HK_BUNDLE_KEYS_MAX = 2048
export const SECRET_HK_BUNDLE_MAX_BYTES =
  SEAL_OVERHEAD + 2 + (SECRET_HK_ID_BYTES + KEY_BYTES) * SECRET_HK_BUNDLE_KEYS_MAX
export const SECRET_HK_RETAINED_MAX = 32
export const SECRET_HK_ACKS_MAX = SECRET_HK_RETAINED_MAX

export const SECRET_RECOVERY_KEY_BYTES = 16
export const SECRET_RECOVERY_CODE_LEN = 28
export const SECRET_RECOVERY_BLOB_MAX_BYTES =
  SEAL_OVERHEAD + 1 + USER_ID_FIELD + SECRET_ANCHOR_BLOCK_MAX_BYTES + 2 * KEY_BYTES + 4 + HASH_BYTES
export const SECRET_RESTORE_SEED_MS = 60_000
export const SECRET_NUDGE_AFTER_MS = 7 * DAY_MS

export const SECRET_PROVISION_DATA_MAX = 32_768
export const SECRET_PROVISION_TTL_MS = 60_000
export const SECRET_PROVISION_MAX_BAD_MACS = 5
export const SECRET_APPROVAL_CODE_LEN = 16
export const SECRET_APPROVAL_SECRET_BYTES = 10
export const SECRET_LINK_SECRET_BYTES = 32
export const SECRET_PAIR_SECRET_BYTES = 32
export const SECRET_CARRIED_HELD_MAX = 8
export const SECRET_CARRIED_BURNED_MAX = 64
export const SECRET_HELD_ROSTERS_CARRIED_MAX = 2
export const SECRET_HELD_ROSTER_DEVICES_MAX = 32
export const SECRET_HELD_ROSTER_HK_IDS_MAX = 64
export const SECRET_PIN_HASHES_MAX = 1000
