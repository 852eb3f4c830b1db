import type { ChatAppearance } from '../../../../ground/prefs/index.ts'

type Layout = ChatAppearance['layout']

export const LAYOUTS: readonly { value: Layout; label: string; hint: string }[] = [
  { value: 'unified', label: 'Unified', hint: 'One column, avatar beside every message' },
  { value: 'sides', label: 'Sides', hint: 'Your messages on the right, in bubbles' },
  { value: 'compact', label: 'Compact', hint: 'No avatars, names in colour, twice the density' },
  { value: 'cards', label: 'Cards', hint: 'Each person’s run of messages on its own card' },
]

const SURFACE_LAYOUTS: readonly Layout[] = ['sides', 'cards']
const AVATARLESS_LAYOUTS: readonly Layout[] = ['compact']

/** It draws a bubble or a card, which can carry a tint. */
export const layoutHasSurfaces = (layout: Layout) => SURFACE_LAYOUTS.includes(layout)

/** Without avatars, only the colour of a name tells people apart. */
export const layoutColoursNames = (layout: Layout) => AVATARLESS_LAYOUTS.includes(layout)
