// What slides under a resting pointer by itself, as when the row above it vanishes, is nothing that anybody aimed at.

/** Not the rows of a conversation, whose words one selects while new ones push them up. */
const PRESSABLE = 'a[href], button, input, label, select, summary, textarea, [role="button"], [contenteditable="true"]'
const ROW = 'li, tr, article, [data-index], [role^="menuitem"]'
const REACTION_MS = 250 // nobody sees and hits something sooner
const OWN_MS = { pointerup: 1000, keydown: 1000, wheel: 400 } // so soon, it may be what was pressed, filtered or scrolled
const HOVER_MS = 100 // what a row shows on hover is there by then

/** Tells whether another control has just come under the pointer, though the person did nothing. */
export function watchAim(): () => boolean {
  let aimed: Element | null = null
  let pointer = Number.NaN
  let [x, y] = [Number.NaN, Number.NaN]
  let ownUntil = 0
  let movedAt = Number.NEGATIVE_INFINITY
  let slidAt = Number.NEGATIVE_INFINITY

  function follow(event: PointerEvent) {
    const control = event.target instanceof Element ? event.target.closest(PRESSABLE) : null
    const now = performance.now()
    // The browser tells of what has slid here too, right after the layout: then the pointer is where it was.
    const isAtRest = event.clientX === x && event.clientY === y && event.pointerId === pointer
    if (!isAtRest) movedAt = now
    if (control !== aimed) {
      const isShownOnHover = now - movedAt < HOVER_MS && control?.closest(ROW) === aimed?.closest(ROW)
      const isOwn = now < ownUntil || isShownOnHover
      slidAt = isAtRest && aimed && control && !isOwn ? now : Number.NEGATIVE_INFINITY
      if (!isAtRest) ownUntil = 0 // a new aim
    }
    aimed = control
    ;[x, y, pointer] = [event.clientX, event.clientY, event.pointerId] // each touch is a pointer of its own
  }
  addEventListener('pointerover', follow, true)
  addEventListener('pointermove', follow, true)
  for (const [type, ms] of Object.entries(OWN_MS)) {
    const noteDeed = () => {
      ownUntil = Math.max(ownUntil, performance.now() + ms)
    }
    addEventListener(type, noteDeed, { capture: true, passive: true })
  }
  return () => performance.now() - slidAt < REACTION_MS
}
