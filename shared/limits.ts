// Limits that the page, the main process and the service must agree on.

export const MAX_TEXT_LEN = 2000
export const MAX_LONG_TEXT_LEN = 50_000
export const MAX_MEDIA_ATTACHMENTS_PER_MSG = 10
/** The service closes a socket that sends more in one frame. */
export const MAX_FRAME_BYTES = 512 * 2 ** 10
export const MAX_MEDIA_IMAGE_BYTES = 8 * 2 ** 20
/** Of a picture in the media store. */
export const MAX_STORE_ITEM_BYTES = 4 * MAX_MEDIA_IMAGE_BYTES
export const REPORT_EVIDENCE_UPLOAD_MAX_BYTES = MAX_STORE_ITEM_BYTES
export const MAX_MEDIA_FILE_BYTES = 256 * 2 ** 20
export const MOBILE_DIRECT_RECEIVE_MAX_BYTES = MAX_MEDIA_FILE_BYTES
/** Of one read from the media store. */
export const MAX_READ_RANGE_BYTES = 8 * 2 ** 20
/** Of a profile picture or a community's icon. */
export const MAX_AVATAR_BYTES = 512 * 2 ** 10
/** How many items one frame about media may name. */
export const MEDIA_KEY_PAGE = 50
export const MEDIA_DIRECT_CHUNK_BYTES = 16 * 2 ** 10
export const MEDIA_DIRECT_REPEAT_META_MS = 1000
export const MAX_P2P_FILE_BYTES = 4 * 2 ** 30
export const MAX_DIRECT_FILE_BYTES = MAX_P2P_FILE_BYTES
/** How long a call keeps the place of someone who restarts for an update. */
export const UPDATE_RECONNECT_HOLD_MS = 5 * 60_000
export const MIN_DISPLAY_NAME_LEN = 2
export const MAX_DISPLAY_NAME_LEN = 32
export const MIN_PASSWORD_LEN = 8
export const MAX_GROUP_NAME_LEN = 64
export const MAX_COMMUNITY_NAME_LEN = 64
export const MAX_ROLE_NAME_LEN = 64
export const MAX_CHANNEL_NAME_LEN = 64
export const MAX_CHANNEL_TOPIC_LEN = 256
export const MAX_POSITION_TITLE_LEN = 64
export const MAX_POSITION_DEPARTMENT_LEN = 48
export const MAX_REPORT_LEN = 1000
export const MIN_SEARCH_QUERY_LEN = 2
export const MAX_SEARCH_QUERY_LEN = 128
/** How long after a right-click its menu's actions are allowed. */
export const CONTEXT_GRANT_TTL_MS = 30_000

export const VOICE_NOTE_MAX_MS = 900_000
export const VIDEO_NOTE_MAX_MS = 60_000
export const MAX_NOTE_BYTES = 16 * 2 ** 20 // a minute of video takes half of it
/** The samples that a level meter looks at. */
export const METER_FFT_SIZE = 1024
