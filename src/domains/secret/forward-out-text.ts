/*
 * Words the forwarding rule, isolating the peer's name so its writing direction can't reorder the
 * sentence.
 */
import { isolate } from '../../../shared/bidi.ts'

export const FORWARD_OUT_HINT = 'Messages leave a secret chat only while both of you allow forwarding.'

export const forwardOutPeerText = (name: string): string =>
  `${isolate(name)} doesn’t allow forwarding from this secret chat.`
