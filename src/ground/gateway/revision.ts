// A setting that was changed without a connection is laid over what the server holds by the time it can be sent.
import type { ClientFrame } from '../../../shared/frames/index.ts'

/** What the server holds of the values that a frame sets, under the frame's names for them. */
export type Subject = object

/** With `current`, the answer is undefined until the server has told it on this connection. */
export type SubjectOf = (frame: ClientFrame, current: boolean) => Subject | undefined

const MASKS = ['permissions', 'allow', 'deny']
const SETS = ['disabledFeatures']

type Fields = Readonly<Record<string, unknown>>

const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)
const bitsOf = (mask: unknown) => (typeof mask === 'number' ? mask : 0)
const namesOf = (set: unknown): unknown[] => (Array.isArray(set) ? set : [])

const flipped = (from: Fields, to: Fields) =>
  MASKS.reduce((bits, name) => bits | (bitsOf(from[name]) ^ bitsOf(to[name])), 0)

/** The names that the person put in or took out, and otherwise those that are there now. */
function mixedSet(wanted: unknown[], before: unknown[], now: unknown[]): unknown[] {
  const kept = now.filter((name) => wanted.includes(name) || !before.includes(name))
  return [...kept, ...wanted.filter((name) => !before.includes(name) && !now.includes(name))]
}

/**
 * Returns the frame with only the person's own change over `nowHeld`; null when the same was changed to something else
 * meanwhile. A value of the subject that the frame doesn't set must be as it was.
 */
export function revised(frame: ClientFrame, beforeHeld: Subject, nowHeld: Subject): ClientFrame | null {
  const [wanted, before, now]: [Fields, Fields, Fields] = [{ ...frame }, { ...beforeHeld }, { ...nowHeld }]
  const own = flipped(before, wanted)
  if (own & flipped(before, now) & flipped(now, wanted)) return null

  const mixed: Record<string, unknown> = {}
  for (const name of Object.keys(now)) {
    if (MASKS.includes(name)) mixed[name] = ((bitsOf(wanted[name]) & own) | (bitsOf(now[name]) & ~own)) >>> 0
    else if (SETS.includes(name))
      mixed[name] = mixedSet(namesOf(wanted[name]), namesOf(before[name]), namesOf(now[name]))
    else if (!same(before[name], now[name]) && !same(now[name], wanted[name])) return null
  }
  return { ...frame, ...mixed }
}
