// The look is a few attributes and style variables on the root element, which the stylesheets read.
import { type ChatAppearance, type Density, loadAppearance } from '../../ground/prefs/index.ts'
import { avatarGrad } from '../../ground/ui/identity/index.ts'
import { applyTheme } from './theme.ts'

/** The gap above a cluster of messages; "normal" leaves it to the overall density. */
const DENSITY_GAP = { tight: '6px', normal: undefined, roomy: '22px' } as const

export function applyVar(name: string, value: string | null): void {
  const { style } = document.documentElement
  if (value === null) style.removeProperty(name)
  else style.setProperty(name, value)
}

function applyAttribute(name: string, value: string | false): void {
  if (value) document.documentElement.setAttribute(name, value)
  else document.documentElement.removeAttribute(name)
}

export const applyDensity = (density: Density) => applyAttribute('data-density', density === 'compact' && density)

/** What an element carries so that the messages inside it take this style. A default is left out. */
export const chatStyleOf = (chat: ChatAppearance) => ({
  attributes: {
    'data-chat-layout': chat.layout === 'unified' ? undefined : chat.layout,
    'data-chat-names': chat.coloredNames ? 'colored' : undefined,
    'data-chat-align': chat.align === 'left' ? undefined : chat.align,
  },
  variables: {
    '--chat-own-tint': chat.ownTint ?? undefined,
    '--chat-peer-tint': chat.peerTint ?? undefined,
    '--chat-mention-tint': chat.mentionTint ?? undefined,
    '--msg-cluster-gap': DENSITY_GAP[chat.density],
  },
})

export function applyChatAppearance(chat: ChatAppearance): void {
  const { attributes, variables } = chatStyleOf(chat)
  for (const [name, value] of Object.entries(attributes)) applyAttribute(name, value ?? false)
  for (const [name, value] of Object.entries(variables)) applyVar(name, value ?? null)
}

/** Before anything is drawn, so that the first frame is already in the person's colours. */
export function applyStoredAppearance(): void {
  const { theme, avatarAccent, density } = loadAppearance()
  applyTheme(theme)
  applyVar('--avatar-accent', avatarGrad(avatarAccent))
  applyDensity(density)
}
