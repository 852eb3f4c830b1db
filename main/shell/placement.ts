// A test harness can keep the window off the display that a person is working on.

import type { Display, Point, Rectangle, Size } from 'electron'

export const HARNESS_VARIABLE = 'PALVORIN_HARNESS_DISPLAY'

type HarnessDisplay = Pick<Display, 'id' | 'bounds' | 'workArea' | 'scaleFactor'>

interface Desk {
  displays: HarnessDisplay[]
  primary: HarnessDisplay
}

export function pickDisplay(value: string, displays: HarnessDisplay[], primaryId: number): HarnessDisplay | undefined {
  const wanted = value.trim().toLowerCase()
  if (wanted === 'primary') return displays.find(({ id }) => id === primaryId)
  if (wanted === 'secondary') return displays.find(({ id }) => id !== primaryId)
  if (!/^\d+$/.test(wanted)) return undefined
  return displays[Number(wanted)] ?? displays.find(({ id }) => id === Number(wanted))
}

/** Centred without an offset. The window's corner stays in the work area. */
export function placeIn(area: Rectangle, { width, height }: Size, offset?: Point): Point {
  const along = (room: number, wanted = Math.floor(room / 2)) => Math.max(0, Math.min(wanted, room))
  return { x: area.x + along(area.width - width, offset?.x), y: area.y + along(area.height - height, offset?.y) }
}

function describeChoice(value: string, display: HarnessDisplay | undefined, { displays, primary }: Desk): string[] {
  const setting = `${HARNESS_VARIABLE}=${value}`
  if (!display) {
    const list = displays.map(({ id }, index) => `${index}=${id}${id === primary.id ? '(primary)' : ''}`).join(', ')
    return [`${setting} matches no display (${list}) — using the default position`]
  }
  const { x, y, width, height } = display.bounds
  const choice =
    `${setting} → display ${display.id} bounds=${x},${y} ${width}x${height} scaleFactor=${display.scaleFactor} ` +
    `(primary ${primary.id} scaleFactor=${primary.scaleFactor})`
  if (display.scaleFactor === primary.scaleFactor) return [choice]
  return [
    choice,
    "⚠ pixel ratios and screenshot sizes follow this display's scale: " +
      "don't compare these runs, byte for byte or by size, with runs on the primary display",
  ]
}

const describeClamp = ({ id, workArea }: HarnessDisplay, size: Size, offset: Point, clamped: Point) =>
  `⚠ a ${size.width}x${size.height} window at offset ${offset.x},${offset.y} does not fit display ${id}'s ` +
  `${workArea.width}x${workArea.height} work area — clamped to ${clamped.x},${clamped.y}, ` +
  "so this harness's windows may OVERLAP (a covered window drops real input)"

const report = (line: string) => console.warn(`[harness-display] ${line}`)
let choiceReported = false

export function harnessPlacement(value: string, desk: Desk, size: Size, offset?: Point): Point | undefined {
  const display = pickDisplay(value, desk.displays, desk.primary.id)
  if (!choiceReported) describeChoice(value, display, desk).forEach(report)
  choiceReported = true
  if (!display) return undefined

  const position = placeIn(display.workArea, size, offset)
  const taken = { x: position.x - display.workArea.x, y: position.y - display.workArea.y }
  if (offset && (taken.x !== offset.x || taken.y !== offset.y)) report(describeClamp(display, size, offset, taken))
  return position
}
