import { SK } from './keys.ts'
import { flag, oneOf, recordOf, text } from './readers.ts'
import { mergeStored, readStored } from './storage.ts'

const THEMES = ['dark', 'light', 'system'] as const
const DENSITIES = ['comfortable', 'compact'] as const
const CHAT_LAYOUTS = ['unified', 'sides', 'compact', 'cards'] as const
const CHAT_DENSITIES = ['tight', 'normal', 'roomy'] as const
const CHAT_ALIGNS = ['left', 'center', 'full'] as const

export type Theme = (typeof THEMES)[number]
export type Density = (typeof DENSITIES)[number]

export interface Appearance {
  theme: Theme
  /** An avatar preset's id; "default" is the automatic colour. */
  avatarAccent: string
  /** Whose accent that is, so that the next person to sign in doesn't inherit it. */
  accentOwner?: string
  density: Density
}

const appearance = recordOf<Appearance>({
  theme: oneOf(THEMES, 'system'),
  avatarAccent: (stored) => text(stored) ?? 'default',
  accentOwner: text,
  density: oneOf(DENSITIES, 'comfortable'),
})

export const loadAppearance = () => readStored(SK.appearance, appearance)
export const saveAppearance = (changes: Partial<Appearance>) => mergeStored(SK.appearance, changes)

export interface ChatAppearance {
  layout: (typeof CHAT_LAYOUTS)[number]
  coloredNames: boolean
  density: (typeof CHAT_DENSITIES)[number]
  align: (typeof CHAT_ALIGNS)[number]
  /** Tints are `null` for the theme's own colour. */
  ownTint: string | null
  peerTint: string | null
  mentionTint: string | null
}

const sanitizeChatColor = (stored: unknown): string | null =>
  typeof stored === 'string' && /^#[0-9a-f]{6}$/i.test(stored) ? stored : null

const chatAppearance = recordOf<ChatAppearance>({
  layout: oneOf(CHAT_LAYOUTS, 'unified'),
  coloredNames: flag(false),
  density: oneOf(CHAT_DENSITIES, 'normal'),
  align: oneOf(CHAT_ALIGNS, 'left'),
  ownTint: sanitizeChatColor,
  peerTint: sanitizeChatColor,
  mentionTint: sanitizeChatColor,
})

export const DEFAULT_CHAT_APPEARANCE = chatAppearance(undefined)

export const loadChatAppearance = () => readStored(SK.chatAppearance, chatAppearance)
export const saveChatAppearance = (changes: Partial<ChatAppearance>) => mergeStored(SK.chatAppearance, changes)
