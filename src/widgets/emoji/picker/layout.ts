// Where each row of the picker's list stands, and which of them are drawn.
import type { EmojiEntry } from '../../../../shared/emoji/catalogue.ts'

const FALLBACK_COLS = 8
const FALLBACK_GAP = 2
const FALLBACK_PAD = 8
const DEFAULT_CELL = 34
const HEADER_H = 30
const SECTION_GAP = 6
/** Rows drawn beyond each edge of the visible area. */
const OVERSCAN = 8
/** A section is the active one from when its header is this near to the top. */
const ACTIVE_WITHIN_PX = 4

export interface Section {
  key: number
  label: string
  items: readonly EmojiEntry[]
}

/** In pixels, but for `cols`. */
interface Geometry {
  cols: number
  gap: number
  cell: number
}

export const DEFAULT_GEOMETRY: Geometry = { cols: FALLBACK_COLS, gap: FALLBACK_GAP, cell: DEFAULT_CELL }

/** Null while the list has no room for a cell. */
export function measureGeometry(list: HTMLElement): Geometry | null {
  const style = getComputedStyle(list)
  const read = (property: string, least: number, fallback: number) => {
    const value = Number.parseFloat(style.getPropertyValue(property))
    return value >= least ? value : fallback
  }
  const cols = Math.round(read('--emoji-cols', 1, FALLBACK_COLS))
  const gap = read('--emoji-gap', 0, FALLBACK_GAP)
  const pad = read('--emoji-pad', 0, FALLBACK_PAD)
  const cell = Math.floor((list.clientWidth - 2 * pad - (cols - 1) * gap) / cols)
  return cell > 0 ? { cols, gap, cell } : null
}

export type VirtualRow = { id: number; top: number; height: number } & (
  | { label: string }
  | { items: readonly EmojiEntry[] }
)

interface Layout {
  rows: VirtualRow[]
  /** By the section's key, in the list's order. */
  sectionTops: Map<number, number>
  height: number
  /** How far beyond the visible area rows are drawn. */
  margin: number
}

export function layOut(sections: readonly Section[], { cols, gap, cell }: Geometry): Layout {
  const rows: VirtualRow[] = []
  const sectionTops = new Map<number, number>()
  let top = 0
  for (const { key, label, items } of sections) {
    sectionTops.set(key, top)
    rows.push({ id: rows.length, top, height: HEADER_H, label })
    top += HEADER_H
    for (let first = 0; first < items.length; first += cols) {
      rows.push({ id: rows.length, top, height: cell, items: items.slice(first, first + cols) })
      top += cell + gap
    }
    top += SECTION_GAP
  }
  return { rows, sectionTops, height: top, margin: OVERSCAN * (cell + gap) }
}

/** The rows to draw, from `start` up to but without `end`, and the key of the section at the top. */
export function viewAt({ rows, sectionTops, margin }: Layout, scrollTop: number, visibleHeight: number) {
  const end = rows.findLastIndex(({ top }) => top <= scrollTop + visibleHeight + margin) + 1
  const start = rows.findLastIndex(({ top, height }) => top + height < scrollTop - margin) + 1
  const sections = [...sectionTops]
  const active = sections.findLast(([, top]) => top <= scrollTop + ACTIVE_WITHIN_PX) ?? sections[0]
  return { start, end, activeKey: active?.[0] }
}
