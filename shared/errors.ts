/** What was thrown, as one line for a log or a person. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))
