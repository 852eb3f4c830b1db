const EMOJI = /^(?=.*\P{ASCII})[\p{Extended_Pictographic}\p{Emoji_Component}]{1,16}$/u

export const isEmoji = (value: unknown): value is string => typeof value === 'string' && EMOJI.test(value)
