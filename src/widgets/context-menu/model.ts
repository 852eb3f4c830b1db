import type { ContextMenuRequest, EditVerb } from '../../../bridge/records.ts'
import { type HistoryStep, type OwnHistory, ownHistoryAt, saverAt } from '../../ground/ui/controls/index.ts'

/** The main process's report may come late; a page event older than this belongs to a different click. */
const CURSOR_FRESH_MS = 1000

/** The page's own view of a right-click. */
export interface Cursor {
  x: number
  y: number
  element: HTMLElement | null
  at: number
}

export interface MenuModel extends ContextMenuRequest {
  /** Whether what was clicked still lies there: the main process copies the picture at that place. */
  isInPlace(): boolean
  /** Only for a message's picture. */
  saveImage?: () => void
  ownHistory?: OwnHistory
}

export type MenuAction =
  | { kind: 'edit'; verb: EditVerb }
  | { kind: 'ownHistory'; history: OwnHistory; step: HistoryStep }
  | { kind: 'replaceWord'; word: string }
  | { kind: 'copyImage'; isInPlace(): boolean }
  | { kind: 'saveImage'; save(): void }
  | { kind: 'copyImageUrl'; url: string }
  | { kind: 'search'; query: string }

const hasRows = ({ isEditable, isImage, selectionText }: ContextMenuRequest) =>
  isEditable || isImage || selectionText.trim() !== ''

const elementBeneathMenu = (x: number, y: number) =>
  document.elementsFromPoint(x, y).find((element) => !element.closest('[role="menu"]'))

/** Null when there is nothing to offer. */
export function menuModelOf(request: ContextMenuRequest, cursor: Cursor | null, now: number): MenuModel | null {
  if (!hasRows(request)) return null
  const isFresh = cursor && now - cursor.at < CURSOR_FRESH_MS
  const { x, y, element } = isFresh ? cursor : { ...request, element: null }
  const clicked = element ?? elementBeneathMenu(x, y)
  return {
    ...request,
    x,
    y,
    isInPlace: () => elementBeneathMenu(x, y) === clicked,
    saveImage: saverAt(element),
    ownHistory: ownHistoryAt(element),
  }
}

export function menuLabel({ isImage, isEditable }: MenuModel): string {
  if (isImage) return 'Image actions'
  return isEditable ? 'Text field actions' : 'Selected text actions'
}
