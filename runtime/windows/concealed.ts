/** The open windows, besides the main one, that are protected from capture. The record keeps nothing of theirs. */
export const concealedWindows = new Set<number>()

/** Stands in the record for what it must not hold. */
export const CONCEALED = '(concealed)'
