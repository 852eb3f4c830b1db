const SHORT_MS = 500 // who drags something away and back takes longer

/** A hand that moves a little while the button is down drags what can be dragged, and the browser gives no click. */
export function takeShortDragsForClicks(): void {
  let dragged: EventTarget | null = null
  let since = 0
  function onDragStart({ target }: Event) {
    dragged = target
    since = performance.now()
  }
  function onDrop({ target }: Event) {
    if (performance.now() - since > SHORT_MS || !(target instanceof Node)) return
    if (dragged instanceof HTMLElement && dragged.contains(target)) dragged.click()
  }
  addEventListener('dragstart', onDragStart, true)
  addEventListener('drop', onDrop, true)
}
