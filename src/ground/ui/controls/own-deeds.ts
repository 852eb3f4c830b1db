// What moves on the page right after the person has done something is what they have asked for.

const OWN_MS = {
  pointerup: 100,
  keydown: 100,
  beforeinput: 100, // dictation, where the editor writes by itself
  input: 100,
  change: 100,
  paste: 100,
  drop: 100,
  wheel: 400,
  touchmove: 100,
  resize: 100,
}

let ownUntil = Number.NEGATIVE_INFINITY
let scrolledUntil = Number.NEGATIVE_INFINITY

export function followDeeds(): void {
  for (const [type, ms] of Object.entries(OWN_MS)) {
    const noteDeed = () => {
      ownUntil = Math.max(ownUntil, performance.now() + ms)
      if (type !== 'pointerup') scrolledUntil = ownUntil
    }
    addEventListener(type, noteDeed, { capture: true, passive: true })
  }
}

/** Whether the person has just scrolled, typed or resized: not what a click has moved, such as the row whose menu is open. */
export const hasJustScrolled = (): boolean => performance.now() <= scrolledUntil

export const isOwnDeed = (at = performance.now()): boolean => at <= ownUntil
