export { AnimatedEmoji } from './AnimatedEmoji.tsx'
export { Emoji, JUMBO_CLASS } from './Emoji.tsx'
export { DiceRoll, isRenderableDice } from './games/DiceRoll.tsx'
export { EmojiPicker } from './picker/EmojiPicker.tsx'
