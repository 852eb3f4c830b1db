export { captureKey } from './binding.ts'
export { isHoldAction, type KeybindAction } from './config.ts'
export { type Keybinds, useKeybinds } from './use-keybinds.ts'
