// Dismissed lines of a thread are stored as the peer's id, or for a vouched key change as id, "#" and the key below.

import type { MaybePin } from './pin-views.ts'

const MARK = '#vouched:'

/** Names the vouched change that the thread tells of; null when there is no such line. */
export function vouchedLineKey(pin: MaybePin): string | null {
  if (!pin?.vouched || pin.verified || pin.tampered || pin.forked || pin.pendingChange) return null
  return `vouched:${pin.vouched.fromAikPub}:${pin.vouched.at}`
}

/** Whether a stored dismissal stays when another is added: a peer keeps only its newest vouched one. */
export function keepLineDismissal(stored: string, added: string): boolean {
  if (stored === added) return false
  const markAt = added.indexOf(MARK)
  return markAt < 1 || !stored.startsWith(added.slice(0, markAt + MARK.length))
}
