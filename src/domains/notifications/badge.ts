import { useEffect } from 'react'

const SIZE = 32
const MIDDLE = SIZE / 2

/** The taskbar's unread badge as a PNG data URL; null when the page can't draw it. */
function drawBadge(count: number): string | null {
  try {
    const canvas = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE })
    // Drawn in memory: reading back from the graphics card would stall the page.
    const pen = canvas.getContext('2d', { willReadFrequently: true })
    if (!pen) return null
    pen.fillStyle = '#ef4444'
    pen.arc(MIDDLE, MIDDLE, MIDDLE, 0, 2 * Math.PI)
    pen.fill()
    pen.fillStyle = '#ffffff'
    pen.font = 'bold 20px sans-serif'
    pen.textAlign = 'center'
    pen.textBaseline = 'middle'
    pen.fillText(count > 9 ? '9+' : String(count), MIDDLE, MIDDLE + 1)
    return canvas.toDataURL('image/png')
  } catch (error) {
    console.warn('[notify] badge not drawn:', error)
    return null
  }
}

export function useBadge(unreadTotal: number): void {
  const count = Math.min(unreadTotal, 10) // higher counts draw the same badge
  useEffect(() => {
    window.palvorin?.notifications.setBadge(count > 0 ? drawBadge(count) : null)
  }, [count])
}
