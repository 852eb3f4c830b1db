const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The first character as a reader sees it: a letter with its accents, a whole flag, a whole family of emoji. */
export const firstCluster = (text: string): string => graphemes.segment(text).containing(0)?.segment ?? ''

export const avatarInitial = (name: string): string => firstCluster(name.trim()).toUpperCase() || '?'
