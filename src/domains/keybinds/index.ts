export { captureKey, formatAccelerator, holdVkOf, type KeyBinding } from './binding.ts'
export { DEFAULT_KEYBINDS, type InputMode, isHoldAction, type KeybindAction, type KeybindConfig } from './config.ts'
export { type Keybinds, useKeybinds } from './use-keybinds.ts'
