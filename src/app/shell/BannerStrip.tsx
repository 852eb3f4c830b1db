import { type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { BUTTON, noteMissedClick } from '../../ground/ui/overlay/index.ts'
import { useMovingHand } from '../../ground/ui/rows/index.ts'
import styles from './BannerStrip.module.css'

interface BannerStripProps {
  /** For what comes before anyone can aim at what it moves. */
  growsAtOnce?: boolean
  children: ReactNode
}

/** A press on a banner that still covers the page was meant for what lies behind. */
function noteCoveredTarget({ currentTarget: { offsetHeight, scrollHeight }, target }: PointerEvent<HTMLElement>) {
  if (offsetHeight < scrollHeight && target instanceof Element && !target.closest(BUTTON)) noteMissedClick()
}

/** Shows a banner at once, but moves the page under it only once the mouse rests: the hand may be on its way to something. */
export function BannerStrip({ growsAtOnce = false, children }: BannerStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  const isMoving = useMovingHand()
  const [height, setHeight] = useState<number>()
  useLayoutEffect(() => {
    const hold = () => setHeight(isMoving ? strip.current?.offsetHeight : undefined)
    hold()
    if (!isMoving || !growsAtOnce || !strip.current) return
    const observer = new ResizeObserver(hold)
    observer.observe(strip.current)
    return () => observer.disconnect()
  }, [isMoving, growsAtOnce])
  return (
    <div
      ref={strip}
      className={styles.strip}
      onPointerDown={noteCoveredTarget}
      style={growsAtOnce ? { minHeight: height } : { height }}
    >
      {children}
    </div>
  )
}
