interface Size {
  w: number
  h: number
}

/** Never enlarges, and keeps each side at least one pixel long. */
export function fitWithin(w: number, h: number, maxSide: number): Size {
  if (w <= 0 || h <= 0) return { w: 0, h: 0 }
  const scale = Math.min(1, maxSide / Math.max(w, h))
  return { w: Math.max(1, Math.round(w * scale)), h: Math.max(1, Math.round(h * scale)) }
}
