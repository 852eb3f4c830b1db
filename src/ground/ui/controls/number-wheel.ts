/** The wheel turns the number in a focused field, though one only wants to see what stands below. */
export function keepNumbersFromWheel(): void {
  const leave = ({ target }: Event) => {
    if (target instanceof HTMLInputElement && target.type === 'number') target.blur()
  }
  addEventListener('wheel', leave, { capture: true, passive: true })
}
