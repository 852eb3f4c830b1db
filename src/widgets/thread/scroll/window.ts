// Which of the held messages are drawn. Rows cost time and memory, so there are never many, however much is held.
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import type { Messages } from '../../../ground/chat/history.ts'

/** As many as a page of history. */
const PAGE_ROWS = 50
export const MAX_ROWS = 200
const ROWS_BEFORE_TARGET = 20
const ROWS_AFTER_TARGET = 40
const LEAST_LINE_PX = 20
const MOST_SURE_LINES = 8 // long texts and code are folded
/** A line of marks alone, such as a code fence, may take no room. */
const LINE_OF_WORDS = /[\p{L}\p{N}].*/gu

/** `all.slice(start, end)` is drawn. */
export interface RowWindow {
  all: Messages
  start: number
  end: number
}

export const indexOfId = (all: Messages, id: string | undefined): number =>
  id === undefined ? -1 : all.findLastIndex((message) => message.id === id)

export const newestRows = (all: Messages): RowWindow => ({
  all,
  start: Math.max(0, all.length - PAGE_ROWS),
  end: all.length,
})

export function rowsAround(all: Messages, index: number): RowWindow {
  const end = index + ROWS_AFTER_TARGET
  const reachesNewest = all.length - end < PAGE_ROWS / 2
  const start = Math.max(0, Math.min(index - ROWS_BEFORE_TARGET, all.length - PAGE_ROWS))
  return { all, start, end: reachesNewest ? all.length : end }
}

const leastHeight = ({ body }: ChatMessage): number =>
  LEAST_LINE_PX * Math.min(Math.max(1, body.match(LINE_OF_WORDS)?.length ?? 0), MOST_SURE_LINES)

/** Of the window, what is sure to fill a view of that height from the message on, and half of one before it. */
export function rowsInView(
  { all, start, end }: RowWindow,
  index: number,
  viewPx: number,
  blockedIds: ReadonlySet<string>,
): Messages {
  const heightOf = (message: ChatMessage) => (blockedIds.has(message.fromUserId) ? LEAST_LINE_PX : leastHeight(message))
  const rows: ChatMessage[] = []
  let unfilled = 1.5 * viewPx
  for (const message of all.slice(index, end)) {
    rows.push(message)
    unfilled -= heightOf(message)
    if (unfilled <= viewPx / 2) break
  }
  for (const message of all.slice(start, index).reverse()) {
    if (unfilled <= 0) break
    rows.unshift(message)
    unfilled -= heightOf(message)
  }
  return rows
}

/** Draws a message with enough rows around it to be centred. Rows that are drawn stay, if the message is near them. */
export function including(rows: RowWindow, index: number): RowWindow {
  const around = rowsAround(rows.all, index)
  const start = Math.min(rows.start, around.start)
  const end = Math.max(rows.end, around.end)
  if (start === rows.start && end === rows.end) return rows
  const touches = around.start <= rows.end && around.end >= rows.start
  return touches && end - start <= MAX_ROWS ? { ...rows, start, end } : around
}

const isDrawn = ({ start, end }: RowWindow, index: number) => index >= start && index < end

/** `kept` is the index of a row that must not be dropped, or -1. */
export function withOlder(rows: RowWindow, kept: number): RowWindow {
  const start = Math.max(0, rows.start - PAGE_ROWS)
  const end = Math.max(Math.min(rows.end, start + MAX_ROWS), isDrawn(rows, kept) ? kept + 1 : 0)
  return start === rows.start && end === rows.end ? rows : { ...rows, start, end }
}

/** At the end of what is held, this makes room for the page that the server is asked for. */
export function withNewer(rows: RowWindow, kept: number): RowWindow {
  const wanted = rows.end + PAGE_ROWS
  const start = Math.min(Math.max(rows.start, wanted - MAX_ROWS), isDrawn(rows, kept) ? kept : Infinity)
  const end = Math.min(rows.all.length, wanted)
  return start === rows.start && end === rows.end ? rows : { ...rows, start, end }
}

/**
 * The window after the held messages changed. It grows at an end where nothing was left out, by a page at most. Null when
 * none of its messages are held any more.
 */
export function carriedOver(before: RowWindow, all: Messages, following: boolean, keptId?: string): RowWindow | null {
  const firstTs = before.all[before.start]?.ts ?? Infinity
  const lastTs = before.all[before.end - 1]?.ts ?? -Infinity
  const first = all.findIndex(({ ts }) => ts >= firstTs)
  const afterLast = all.findLastIndex(({ ts }) => ts <= lastTs) + 1
  if (first < 0 || first >= afterLast) return null

  const start = before.start === 0 ? Math.max(0, first - PAGE_ROWS) : first
  const end = before.end === before.all.length ? Math.min(all.length, afterLast + PAGE_ROWS) : afterLast
  const kept = indexOfId(all, keptId)
  const keeps = isDrawn({ all, start, end }, kept)
  if (following && !keeps && (end < all.length || end - start > MAX_ROWS)) return newestRows(all)
  // Only an older page drops rows at the end: new messages never take away what is being read.
  const leastEnd = start < first ? (keeps ? kept + 1 : 0) : afterLast
  return { all, start, end: Math.max(Math.min(end, start + MAX_ROWS), leastEnd) }
}
