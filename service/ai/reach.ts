/*
 * Works out from the friend's decision, their general setting and their connected devices whether
 * a person's AI may write to them, and holds the wording for the cases where it may not.
 */
import { accountOf } from '../accounts/accounts.ts'
import type { Context } from '../core/context.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { consentOf } from './records.ts'

const REACH_BY_STATE = { pending: 'asked', allowed: 'can_message', off: 'turned_off', declined: 'declined' } as const

export const showsAi = ({ claims }: Caller): boolean => claims?.has('aiDms') === true

/** Whether this person's AI may write to a friend. A friend's own "no" outweighs their "anyone may". */
export function reachOf(ctx: Context, userId: string, friendId: string) {
  // The friend decides, so their id comes first.
  const state = consentOf(ctx, friendId, userId)?.state
  if (state && state !== 'pending') return REACH_BY_STATE[state]
  if (accountOf(ctx, friendId).aiAllowAll) return 'can_message'
  if (state) return REACH_BY_STATE[state]
  // "needs_update" takes at least one connected device, and none that shows AI messages. With
  // nobody connected the answer is "ask", and the request waits.
  const devices = callersOf(ctx, friendId)
  return devices.length > 0 && !devices.some(showsAi) ? 'needs_update' : 'ask'
}

export const REACH_REFUSALS: Partial<Record<ReturnType<typeof reachOf>, string>> = {
  turned_off: 'They turned off messages from your AI.',
  declined: 'They declined messages from your AI.',
  needs_update: 'They need to update Palvorin before they can be asked.',
}
