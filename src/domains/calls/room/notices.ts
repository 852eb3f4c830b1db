// What the person hears and reads when the room changes.
import type { InteractionCue } from '../../notifications/index.ts'
import type { Participants } from './participants.ts'

const REFUSALS = new Map([
  ['rate-limited', 'Too many attempts — try again shortly.'],
  ['full', 'This call is full.'],
  ['session-expired', 'Your session expired — sign in again.'],
  ['session-revoked', 'This device was signed out.'],
])

/**
 * A reason that is not in the map gets the general sentence, so the person always reads something.
 */
export const refusalText = (reason: string) => REFUSALS.get(reason) ?? "Couldn't join this call."

export const CONNECTION_LOST = {
  text: 'Connection lost — reconnecting…',
  kind: 'warn',
  cue: 'connection-lost',
} as const
export const RECONNECTED = { text: 'Reconnected', kind: 'success', cue: 'reconnected' } as const

/**
 * Compares ids only, so a changed entry makes no sound. The first others to appear give
 * "connected" instead of "join". Going from b to c gives both "join" and "leave", and several
 * arrivals at once give one cue.
 */
export function rosterCues(before: Participants, after: Participants): InteractionCue[] {
  const hasMore = (one: Participants, other: Participants) => [...one.keys()].some((id) => !other.has(id))
  const cues: InteractionCue[] = []
  if (hasMore(after, before)) cues.push(before.size === 0 ? 'connected' : 'join')
  if (hasMore(before, after)) cues.push('leave')
  return cues
}
