// The messages that wait behind a request.
import { AI_CAP, hasAiCap } from '../../shared/ai.ts'
import type { Context } from '../core/context.ts'
import { pushList } from './pushes.ts'
import { type Consent, consentKey, consents, consentsAskedBy, type Token, type Words } from './records.ts'

/**
 * Replaces the whole record and tells both sides: the one who decides sees the request change, and
 * the one whose AI writes sees their reach change.
 */
export function saveConsent(ctx: Context, consent: Consent): void {
  consents(ctx).set(consentKey(consent.toUserId, consent.fromUserId), consent)
  pushList(ctx, consent.toUserId, 'permissions')
  pushList(ctx, consent.fromUserId, 'reach')
}

/**
 * With `recipients` null the lookup gives undefined, and so true; an empty list gives false for
 * everybody.
 */
export const mayMessage = ({ caps, recipients }: Token, toUserId: string): boolean =>
  hasAiCap(caps, AI_CAP.SEND_DM) && (recipients?.includes(toUserId) ?? true)

export function withdrawHeld(ctx: Context, userId: string, isMeant: (words: Words, toUserId: string) => boolean): void {
  for (const consent of consentsAskedBy(ctx, userId)) {
    const waiting = consent.waiting.filter((words) => !isMeant(words, consent.toUserId))
    if (waiting.length === consent.waiting.length) continue
    // An emptied request stays, but loses its end, so the next message starts a new wait of its
    // own.
    saveConsent(ctx, { ...consent, waiting, dropsAt: waiting.length > 0 ? consent.dropsAt : undefined })
  }
}
