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

export function followDeeds(): void {
  for (const [type, ms] of Object.entries(OWN_MS)) {
    const noteDeed = () => {
      ownUntil = Math.max(ownUntil, performance.now() + ms)
    }
    addEventListener(type, noteDeed, { capture: true, passive: true })
  }
}

export const isOwnDeed = (at = performance.now()): boolean => at <= ownUntil
