/** A typing mark clears itself this long after the last frame that set it. */
export const TYPING_AUTOCLEAR_MS = 6000
/** The composer reports "stopped typing" this long after the last edit. */
export const TYPING_IDLE_MS = 2000
/** How long an answer to a request is awaited. */
export const WAITER_TIMEOUT_MS = 20_000
/** How long an action that needs an answer waits for a live connection. */
export const LIVE_WAIT_MS = 10_000
/** A send without echo fails after this much time in which the server was heard. */
export const DM_ACK_TIMEOUT_MS = 15_000
export const DM_ACK_SWEEP_MS = 5000
export const SLOW_SEND_AFTER_MS = 5000
/** The server forgets uploads that no message claimed within this time. */
export const ATTACHMENT_RETRY_WINDOW_MS = 45 * 60_000

/** Both times are monotonic. */
export const requestStillPending = (sentAt: number | undefined, now: number, windowMs: number): boolean =>
  sentAt !== undefined && now >= sentAt && now - sentAt < windowMs

export const pageRequestBlocks = (request: { at: number } | undefined, now: number): boolean =>
  requestStillPending(request?.at, now, WAITER_TIMEOUT_MS)
