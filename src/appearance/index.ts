export { applyStoredAppearance } from './document.ts'
export { useAvatarAccentSync } from './use-avatar-accent-sync.ts'
export { type ChatAppearanceApi, useChatAppearance } from './use-chat-appearance.ts'
export { type ThemeApi, useTheme } from './use-theme.ts'
