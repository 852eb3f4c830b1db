/*
 * Lists the search entries of the appearance tab in two arrays, general look and chat style. They
 * share the tab but are exported apart, because the full index places the notification entries
 * between them.
 */
import { section } from './entry.ts'

/**
 * 'compact' and 'spacing' are also keywords of chat rows. These entries come earlier in the index,
 * so on an equally good hit the app-wide density is offered before the chat setting.
 */
export const APPEARANCE_ENTRIES = [
  ...section('appearance', 'Theme', [
    {
      id: 'appearance.theme',
      label: 'Theme',
      keywords: ['dark', 'light', 'match windows', 'system', 'night mode', 'colour scheme', 'color scheme', 'bright'],
    },
  ]),
  ...section('appearance', 'Spacing', [
    {
      id: 'appearance.density',
      label: 'Density',
      keywords: ['comfortable', 'compact', 'spacing', 'padding', 'smaller'],
    },
  ]),
]

/**
 * Shared by the three tint rows, so that either spelling of colour finds all of them.
 */
const TINT_KEYWORDS = ['tint', 'colour', 'color']

/**
 * Only the tints for own and incoming messages carry the chatSurfaces gate; the mention tint does
 * not depend on it.
 */
export const CHAT_STYLE_ENTRIES = [
  ...section('appearance', 'Layout', [
    {
      id: 'chat.layout',
      label: 'Layout',
      keywords: ['unified', 'sides', 'compact', 'cards', 'bubbles', 'message layout', 'chat style'],
    },
  ]),
  ...section('appearance', 'Names', [
    { id: 'chat.colouredNames', label: 'Colour sender names', keywords: ['color', 'coloured', 'colored', 'author'] },
  ]),
  ...section('appearance', 'Position', [
    {
      id: 'chat.align',
      label: 'Conversation alignment',
      keywords: ['left', 'centre', 'center', 'centred', 'full width', 'align', 'position', 'column'],
    },
    { id: 'chat.density', label: 'Message density', keywords: ['tight', 'normal', 'roomy', 'spacing', 'gap'] },
  ]),
  ...section('appearance', 'Colours', [
    {
      id: 'chat.ownTint',
      label: 'Your messages',
      gate: 'chatSurfaces',
      keywords: [...TINT_KEYWORDS, 'bubble', 'mine', 'own'],
    },
    {
      id: 'chat.peerTint',
      label: 'Everyone else',
      gate: 'chatSurfaces',
      keywords: [...TINT_KEYWORDS, 'bubble', 'incoming', 'others'],
    },
    { id: 'chat.mentionTint', label: 'Mentions', keywords: [...TINT_KEYWORDS, 'highlight', 'ping'] },
    { id: 'chat.reset', label: 'Reset chat appearance', keywords: ['default', 'defaults', 'restore', 'undo'] },
  ]),
]
