import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useMovingHand } from '../../ground/ui/rows/index.ts'
import styles from './BannerStrip.module.css'

/** Shows a banner at once, but moves the page under it only once the mouse rests: the hand may be on its way to something. */
export function BannerStrip({ children }: { children: ReactNode }) {
  const strip = useRef<HTMLDivElement>(null)
  const isMoving = useMovingHand()
  const [height, setHeight] = useState<number>()
  useLayoutEffect(() => setHeight(isMoving ? strip.current?.offsetHeight : undefined), [isMoving])
  return (
    <div ref={strip} className={styles.strip} style={{ height }}>
      {children}
    </div>
  )
}
