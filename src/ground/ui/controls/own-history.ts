export type HistoryStep = 'undo' | 'redo'

/** The undo history of an editor that keeps one itself. The browser knows nothing of such a history. */
export interface OwnHistory {
  can(step: HistoryStep): boolean
  take(step: HistoryStep): void
}

const histories = new WeakMap<Element, OwnHistory>()

export const registerOwnHistory = (editable: Element, history: OwnHistory): void => {
  histories.set(editable, history)
}

/** The history of the editor that holds this element, if it keeps its own. */
export function ownHistoryAt(element: Element | null): OwnHistory | undefined {
  const editable = element?.closest('[contenteditable="true"]')
  return editable ? histories.get(editable) : undefined
}
