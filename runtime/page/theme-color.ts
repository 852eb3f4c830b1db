/*
 * Reports the page's theme colour once it has loaded, then after changes in the head. The last
 * colour told is remembered, so other edits there send nothing, and null tells that a colour has
 * gone.
 */
import type { Line } from './line.ts'

/** As #rrggbb, however the page writes it. */
function themeColor(): string | null {
  const metas = [...document.querySelectorAll<HTMLMetaElement>('meta[name="theme-color"]')]
  const meta = metas.find(({ media, content }) => matchMedia(media).matches && CSS.supports('color', content))
  const painter = meta && new OffscreenCanvas(1, 1).getContext('2d')
  if (!painter) return null
  // The canvas does the conversion: red reads back as #ff0000.
  painter.fillStyle = meta.content
  return String(painter.fillStyle)
}

export function reportThemeColor(line: Line) {
  let reported: string | null = null
  function report() {
    const color = themeColor()
    if (color !== reported) line.tell({ kind: 'theme-color', color })
    reported = color
  }
  addEventListener('load', () => {
    new MutationObserver(report).observe(document.head, { subtree: true, childList: true, attributes: true })
    report()
  })
}
