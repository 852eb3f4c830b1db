/** How long a screen waits for the answer to a read before it says that it couldn't load. */
export const SCHEDULE_LOAD_TIMEOUT_MS = 10_000
