import { useLayoutEffect, useState } from 'react'
import { patched } from '../../../ground/state/records.ts'
import { endAll, listen } from '../../../ground/ui/overlay/index.ts'
import { subscribeMiniViewAnchors, visibleMiniViewAnchor } from '../../../widgets/calls/index.ts'

const CARD_W = 288
const CARD_MIN_W = 160
const INSET = 16

/** The message area's distances from the window's edges, and the card's size in it. In pixels. */
interface Box {
  top: number
  bottom: number
  right: number
  width: number
  insetY: number
}

type Corner = 'top' | 'bottom'

/** Clear of the title bar with a header, and of a composer. */
const WITHOUT_ANCHOR: Box = { top: 84, bottom: 72, right: 0, width: CARD_W, insetY: INSET }

export function fitCard(areaW: number, areaH: number): Pick<Box, 'width' | 'insetY'> {
  const width = Math.round(Math.max(CARD_MIN_W, Math.min(CARD_W, areaW - 2 * INSET, ((areaH - 2 * INSET) * 16) / 9)))
  return { width, insetY: Math.round(Math.max(0, Math.min(INSET, (areaH - (width * 9) / 16) / 2))) }
}

function boxOf(anchor: Element): Box {
  const { top, bottom, right, width, height } = anchor.getBoundingClientRect()
  return { top, bottom: innerHeight - bottom, right: innerWidth - right, ...fitCard(width, height) }
}

function followAnchor(onBox: (box: Box | null) => void): () => void {
  const observer = new ResizeObserver(measure)
  let observed: Element | null = null
  function measure() {
    const anchor = visibleMiniViewAnchor()
    if (anchor !== observed) {
      observer.disconnect()
      if (anchor) observer.observe(anchor)
      observed = anchor
    }
    onBox(anchor && boxOf(anchor))
  }
  measure()
  return endAll(subscribeMiniViewAnchors(measure), listen(window, 'resize', measure), () => observer.disconnect())
}

export function usePlacement(shown: boolean, corner: Corner) {
  const [box, setBox] = useState<Box | null>(null)
  useLayoutEffect(() => {
    if (!shown) return setBox(null)
    return followAnchor((next) => setBox((held) => (held && next ? patched(held, next) : next)))
  }, [shown])

  const placed = box ?? WITHOUT_ANCHOR
  return {
    style: { width: placed.width, right: placed.right + INSET, [corner]: placed[corner] + placed.insetY },
    cornerNear: (y: number): Corner => (y < (innerHeight + (box ? box.top - box.bottom : 0)) / 2 ? 'top' : 'bottom'),
  }
}
