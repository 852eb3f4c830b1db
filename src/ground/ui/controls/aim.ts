// What slides under a resting pointer by itself, as when the row above it vanishes, is nothing that anybody aimed at.

/** Not the rows of a conversation, whose words one selects while new ones push them up. */
const PRESSABLE = 'a[href], button, input, label, select, summary, textarea, [role="button"], [contenteditable="true"]'
const REACTION_MS = 250 // nobody sees and hits something sooner
/** How long what changes may be the person's own doing: what was pressed, filtered or scrolled, or is shown on hover. */
const OWN_MS = { pointerup: 1000, keydown: 1000, wheel: 1000, pointermove: 100 }

/** Tells whether another control has just come under the pointer, though the person did nothing. */
export function watchAim(): () => boolean {
  let aimed: Element | null = null
  let [x, y] = [Number.NaN, Number.NaN]
  let ownUntil = 0
  let slidAt = Number.NEGATIVE_INFINITY

  function follow(event: PointerEvent) {
    const control = event.target instanceof Element ? event.target.closest(PRESSABLE) : null
    // The browser tells of what has slid here too, right after the layout: then the pointer is where it was.
    const isAtRest = event.clientX === x && event.clientY === y
    if (control !== aimed) {
      const now = performance.now()
      slidAt = isAtRest && aimed && control && now > ownUntil ? now : Number.NEGATIVE_INFINITY
      if (!isAtRest) ownUntil = 0 // a new aim
    }
    aimed = control
    ;[x, y] = [event.clientX, event.clientY]
  }
  addEventListener('pointerover', follow, true)
  addEventListener('pointermove', follow, true)
  for (const [type, ms] of Object.entries(OWN_MS)) {
    const note = () => {
      ownUntil = Math.max(ownUntil, performance.now() + ms)
    }
    addEventListener(type, note, { capture: true, passive: true })
  }
  return () => performance.now() - slidAt < REACTION_MS
}
