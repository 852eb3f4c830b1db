/** The page plays what it gets at this rate, so the system is asked to convert to it. */
export const SAMPLE_RATE = 48_000
export const CHANNELS = 2
