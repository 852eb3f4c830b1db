import { laterScreen } from '../../ground/state/later.ts'

/** Hands over the chosen emoji in the person's skin tone. Its host places it. */
export const EmojiPicker = laterScreen<{ onPick(emoji: string): void }>()
