/*
 * Describes the keyboard shortcuts as one table of groups and derives the search entries from it.
 * Each group becomes a section and each action an entry, while the reset row is written by hand
 * because it is no action.
 */
import type { KeybindAction } from '../../../domains/keybinds/index.ts'
import { section } from './entry.ts'

interface KeybindGroup {
  title: string
  /**
   * The key doubles as the end of the row id, so a renamed action also changes the id of its
   * entry.
   */
  actions: readonly { key: KeybindAction; label: string; keywords: readonly string[] }[]
}

/** The pane's rows and their entries are both made from this table. */
export const KEYBIND_GROUPS: readonly KeybindGroup[] = [
  {
    title: 'Voice',
    actions: [
      { key: 'pushToTalk', label: 'Push to talk', keywords: ['ptt', 'hold', 'talk key'] },
      { key: 'toggleMute', label: 'Toggle mute', keywords: ['mute key', 'microphone'] },
      { key: 'toggleDeafen', label: 'Toggle deafen', keywords: ['deafen', 'silence others'] },
      { key: 'pushToMute', label: 'Push to mute', keywords: ['ptm', 'hold to mute'] },
    ],
  },
  {
    title: 'Call',
    actions: [
      { key: 'toggleCamera', label: 'Toggle camera', keywords: ['webcam', 'video key'] },
      { key: 'toggleShare', label: 'Toggle screen share', keywords: ['screen share', 'present'] },
      { key: 'leaveCall', label: 'Leave call', keywords: ['hang up', 'end call'] },
    ],
  },
  {
    title: 'App',
    actions: [
      { key: 'showWindow', label: 'Show / hide window', keywords: ['tray', 'summon', 'foreground'] },
      { key: 'openSettings', label: 'Open settings', keywords: ['preferences'] },
    ],
  },
]

/**
 * Added to each entry so that a general word such as 'hotkey' finds any of them.
 */
const KEYBIND_KEYWORDS = ['shortcut', 'hotkey', 'bind']

/**
 * For example, pushToTalk becomes 'keybind.pushToTalk' in section 'Voice', with the keywords
 * 'ptt', 'hold' and 'talk key' followed by the three shared ones.
 */
export const KEYBIND_ENTRIES = KEYBIND_GROUPS.flatMap(({ title, actions }) =>
  section(
    'keybinds',
    title,
    actions.map(({ key, label, keywords }) => ({
      id: `keybind.${key}`,
      label,
      keywords: [...keywords, ...KEYBIND_KEYWORDS],
    })),
  ),
)

export const KEYBIND_RESET_ENTRIES = section('keybinds', 'Reset', [
  {
    id: 'keybind.reset',
    label: 'Reset keybinds to defaults',
    keywords: ['reset', 'restore', 'default', ...KEYBIND_KEYWORDS],
  },
])
