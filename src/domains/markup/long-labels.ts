// The toggle under a long body.

export const LONG_SHOW_LESS_LABEL = 'Show less'
export const LONG_LOADING_LABEL = 'Loading the rest…'
export const LONG_FAILED_LABEL = "Couldn't load the rest — try again"

/**
 * The lookahead finds places with a multiple of three digits after them, and \B rules out the very
 * front: 123456 becomes 123,456.
 */
const groupDigits = (count: number): string => String(Math.trunc(count)).replace(/\B(?=(\d{3})+$)/g, ',')

export const longShowMoreLabel = (length: number): string => `Show more · ${groupDigits(length)} characters`
