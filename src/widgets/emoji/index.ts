export { AnimatedEmoji } from './AnimatedEmoji.tsx'
export { Emoji, JUMBO_CLASS, twemojiUrl } from './Emoji.tsx'
export { DiceRoll, isRenderableDice } from './games/DiceRoll.tsx'
export { EmojiPicker } from './picker/EmojiPicker.tsx'
