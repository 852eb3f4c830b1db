/** How far the service's clock was ahead of this computer's when the last message came in. */
let aheadMs = 0

export const hearServerTime = (ts: number, now: number): void => {
  aheadMs = ts - now
}

/** Right to a second or so, also on a computer whose own clock is wrong. */
export const serverNow = (): number => Date.now() + aheadMs
