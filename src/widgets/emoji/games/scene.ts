import { useEffect, useState } from 'react'

export interface SceneProps {
  value: number
  /** Else the final pose is drawn at once. */
  animate: boolean
}

const SETTLE_MS = 30

/** False while a scene that animates shows its starting pose. The transition to the final pose is the animation. */
export function useSettled(animate: boolean): boolean {
  const [settled, setSettled] = useState(!animate)
  useEffect(() => {
    if (settled) return
    const timer = setTimeout(() => setSettled(true), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [settled])
  return settled || !animate
}
