import type { PaneId } from '../../prefs/index.ts'
import { styleVariables } from '../controls/index.ts'

/** All in pixels, but for `maxFrac`. */
type PaneSpec = {
  default: number
  min: number
  /** What must stay free for the content beside the pane. */
  floor: number
  /** Other fixed columns in the same container. */
  beside: number
  /** Dragging it narrow enough closes it. */
  collapses: boolean
  /** Where `min` doesn't fit it isn't drawn; otherwise the content beside it shrinks. */
  squeezes: boolean
} & ({ max: number; maxFrac?: never } | { max?: never; maxFrac: number })

const COMMUNITY_RAIL_W = 72
const COLLAPSE_PAST = 40

export const PANES: Record<PaneId, PaneSpec> = {
  railColumn: {
    default: 290,
    min: 220,
    max: 420,
    floor: 300,
    beside: COMMUNITY_RAIL_W,
    collapses: false,
    squeezes: false,
  },
  memberList: { default: 240, min: 180, max: 400, floor: 300, beside: 0, collapses: true, squeezes: true },
  callPanel: { default: 330, min: 260, maxFrac: 0.5, floor: 180, beside: 0, collapses: true, squeezes: true },
  calPanel: { default: 380, min: 300, max: 560, floor: 420, beside: 0, collapses: true, squeezes: false },
}

/** The style that draws a pane at its width. */
export const paneStyle = (width: number | null) =>
  styleVariables({ '--pane-w': width === null ? undefined : `${width}px` })

/** The largest width; `container` is null until it has been measured. */
function paneCap(spec: PaneSpec, container: number | null): number {
  if (container === null) return spec.max ?? Number.POSITIVE_INFINITY
  const own = spec.max === undefined ? Math.max(spec.min, spec.maxFrac * container) : spec.max
  return Math.min(own, container - spec.beside - spec.floor)
}

export const heldWidth = (spec: PaneSpec, width: number, container: number | null): number =>
  Math.round(Math.max(spec.min, Math.min(width, paneCap(spec, container))))

/** The width to draw, or null for a pane that is squeezed out. */
export const effectiveWidth = (spec: PaneSpec, chosen: number, container: number | null): number | null =>
  spec.squeezes && paneCap(spec, container) < spec.min ? null : heldWidth(spec, chosen, container)

type DragOutcome = { kind: 'collapse' } | { kind: 'width'; width: number }

export const dragOutcome = (spec: PaneSpec, asked: number, container: number | null): DragOutcome =>
  spec.collapses && asked < spec.min - COLLAPSE_PAST
    ? { kind: 'collapse' }
    : { kind: 'width', width: heldWidth(spec, asked, container) }
