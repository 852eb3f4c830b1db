/** The wheel turns the number in a focused field, though one only wants to see what stands below. */
export function keepNumbersFromWheel(): void {
  function keep({ target }: Event) {
    if (!(target instanceof HTMLInputElement) || target.type !== 'number' || target.readOnly) return
    target.readOnly = true // until the browser is done with this turn
    setTimeout(() => {
      target.readOnly = false
    })
  }
  addEventListener('wheel', keep, { capture: true, passive: true })
}
