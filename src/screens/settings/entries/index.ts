import { AI_ENTRIES } from './ai.ts'
import { APPEARANCE_ENTRIES, CHAT_STYLE_ENTRIES } from './appearance.ts'
import { DEVELOPER_ENTRIES } from './developer.ts'
import { DEVICES_ENTRIES } from './devices.ts'
import { DIAGNOSTICS_ENTRIES } from './diagnostics.ts'
import type { AccountEntry } from './entry.ts'
import { GENERAL_ENTRIES } from './general.ts'
import { IMAGES_ENTRIES } from './images.ts'
import { KEYBIND_ENTRIES, KEYBIND_RESET_ENTRIES } from './keybinds.ts'
import { NOTIFICATION_ENTRIES } from './notifications.ts'
import { SHARING_ENTRIES } from './privacy.ts'
import { PROFILE_ENTRIES } from './profile.ts'
import { SECRET_CHATS_ENTRIES } from './secret-chats.ts'
import { DURING_CALLS_ENTRIES, VOICE_ENTRIES } from './voice.ts'

/** One entry for each row that a pane draws. Of two equally good hits, the earlier one here is offered first. */
export const SETTINGS_INDEX: readonly AccountEntry[] = [
  ...PROFILE_ENTRIES,
  ...SHARING_ENTRIES,
  ...DURING_CALLS_ENTRIES,
  ...AI_ENTRIES,
  ...GENERAL_ENTRIES,
  ...APPEARANCE_ENTRIES,
  ...NOTIFICATION_ENTRIES,
  ...CHAT_STYLE_ENTRIES,
  ...IMAGES_ENTRIES,
  ...VOICE_ENTRIES,
  ...KEYBIND_ENTRIES,
  ...KEYBIND_RESET_ENTRIES,
  ...SECRET_CHATS_ENTRIES,
  ...DEVICES_ENTRIES,
  ...DEVELOPER_ENTRIES,
  ...DIAGNOSTICS_ENTRIES,
]
