const SHORT_MS = 500 // who drags something away and back takes longer
const SLIP_PX = 12 // of a hand that doesn't quite rest as it clicks

/** A hand that moves a little while the button is down drags what can be dragged, and the browser gives no click. */
export function takeShortDragsForClicks(): void {
  let drag: { element: EventTarget | null; since: number; x: number; y: number } | null = null

  function onDragStart({ target: element, clientX: x, clientY: y }: DragEvent) {
    drag = { element, since: performance.now(), x, y }
  }
  /** It may end on a neighbour, which would take the drop for a wish. */
  function onEnd(event: DragEvent) {
    if (!drag || !(drag.element instanceof HTMLElement) || !(event.target instanceof Node)) return
    const { element, since, x, y } = drag
    const isSlip = Math.hypot(event.clientX - x, event.clientY - y) <= SLIP_PX
    const isBack = event.type === 'drop' && element.contains(event.target)
    drag = null
    if (performance.now() - since > SHORT_MS || !(isSlip || isBack)) return
    if (event.type === 'drop') {
      event.preventDefault()
      event.stopPropagation()
    }
    element.click()
  }
  addEventListener('dragstart', onDragStart, true)
  addEventListener('drop', onEnd, true)
  addEventListener('dragend', onEnd, true) // of which alone is heard where nothing takes a drop
}
