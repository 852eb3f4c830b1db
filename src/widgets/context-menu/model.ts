import type { ContextMenuRequest, EditVerb } from '../../../bridge/records.ts'
import { type HistoryStep, type OwnHistory, ownHistoryAt } from '../../ground/ui/controls/index.ts'

/** The main process's report may come late; a page event older than this belongs to a different click. */
const CURSOR_FRESH_MS = 1000

/** The page's own view of a right-click. */
export interface Cursor {
  x: number
  y: number
  element: HTMLElement | null
  at: number
}

/** The stored copy of a message's picture. */
export interface SaveTarget {
  mediaId: string
  mime: string
  name: string
}

export interface MenuModel extends ContextMenuRequest {
  saveTarget: SaveTarget | null
  ownHistory?: OwnHistory
}

export type MenuAction =
  | { kind: 'edit'; verb: EditVerb }
  | { kind: 'ownHistory'; history: OwnHistory; step: HistoryStep }
  | { kind: 'replaceWord'; word: string }
  | { kind: 'copyImage' }
  | { kind: 'saveImage'; target: SaveTarget }
  | { kind: 'copyImageUrl'; url: string }
  | { kind: 'search'; query: string }

function saveTargetOf(element: HTMLElement | null): SaveTarget | null {
  const marks = element?.closest<HTMLElement>('[data-media-id]')?.dataset ?? {}
  const { mediaId, mediaMime: mime, mediaName: name } = marks
  return mediaId && mime && name ? { mediaId, mime, name } : null
}

const hasRows = ({ isEditable, isImage, selectionText }: ContextMenuRequest) =>
  isEditable || isImage || selectionText.trim() !== ''

/** Null when there is nothing to offer. */
export function menuModelOf(request: ContextMenuRequest, cursor: Cursor | null, now: number): MenuModel | null {
  if (!hasRows(request)) return null
  if (!cursor || now - cursor.at >= CURSOR_FRESH_MS) return { ...request, saveTarget: null }
  const { x, y, element } = cursor
  const saveTarget = request.isImage ? saveTargetOf(element) : null
  return { ...request, x, y, saveTarget, ownHistory: ownHistoryAt(element) }
}

export function menuLabel({ isImage, isEditable }: MenuModel): string {
  if (isImage) return 'Image actions'
  return isEditable ? 'Text field actions' : 'Selected text actions'
}
