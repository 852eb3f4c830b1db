interface RoleColorPreset {
  id: string
  label: string
  /** The swatch's colour, which is the same in both themes. */
  color: string | null
}

export const DEFAULT_ROLE_COLOR = 'default'

export const ROLE_COLOR_PRESETS: readonly RoleColorPreset[] = [
  { id: DEFAULT_ROLE_COLOR, label: 'Default', color: null },
  { id: 'violet', label: 'Violet', color: '#8c7dff' },
  { id: 'berry', label: 'Berry', color: '#c862ff' },
  { id: 'rose', label: 'Rose', color: '#ff6f9d' },
  { id: 'crimson', label: 'Crimson', color: '#ff5d5d' },
  { id: 'sunset', label: 'Sunset', color: '#ff8a5b' },
  { id: 'gold', label: 'Gold', color: '#f0b132' },
  { id: 'forest', label: 'Forest', color: '#2dc98a' },
  { id: 'mint', label: 'Mint', color: '#3fd0c9' },
  { id: 'ocean', label: 'Ocean', color: '#3fa9ff' },
  { id: 'sky', label: 'Sky', color: '#5fb9ff' },
  { id: 'slate', label: 'Slate', color: '#9aa6bd' },
]

/** The CSS colour of a name in this role colour. Each theme sets it, so that the name stays readable. */
export const resolveRoleColor = (colorId: string | undefined): string | undefined =>
  ROLE_COLOR_PRESETS.find(({ id }) => id === colorId)?.color ? `var(--name-${colorId})` : undefined
