// The trust marks of a pin.

import type { PageResult, RosterPin, TamperReason } from './types.ts'

export const withoutSide = ({ side: _, ...pin }: RosterPin): RosterPin => pin

export const acceptPinChange = ({ pendingChange: _, ...pin }: RosterPin): RosterPin => pin

export function markPinVerified(pin: RosterPin, verified: boolean): RosterPin {
  const { pendingChange, vouched, ...settled } = pin
  return { ...(verified ? settled : pin), verified }
}

/** Only after the message that proves it has been verified. */
export const markSplitView = (pin: RosterPin, now: number): RosterPin => ({
  ...withoutSide(pin),
  tampered: pin.tampered ?? { reason: 'split-view', at: now },
  splitView: true,
})

/** Turns the pin red until a re-pin; its first reason stays. `signed`: the pinned AIK itself signed the fork. */
export function tamper(pin: RosterPin | null, reason: TamperReason, now: number, signed = false): PageResult {
  const result: PageResult = { pin: null, events: [{ kind: 'tampered', reason }], needMore: false }
  if (!pin) return result
  const { partial, side, ...kept } = pin
  const tampered = pin.tampered ?? { reason, at: now }
  return { ...result, pin: { ...kept, tampered, ...(reason === 'fork' && signed && { forked: true }) } }
}
