/*
 * Turns a selection over message rows into a transcript. The rows that it touches are looked up by
 * id, the outer two are trimmed to their selected words, and the transcript formatter joins the
 * rest.
 */
import type { CopyText } from './copy-text.ts'
import { BODY, coveredPart } from './selection.ts'
import { type CopyMessage, formatMessagesForCopy } from './transcript.ts'

/** The transcript of a selection over several rows. None for fewer than two: the page's own copy serves those. */
export function threadCopyText(
  selection: Range,
  scroller: Element,
  messageOf: (id: string) => CopyMessage | null | undefined,
): CopyText | undefined {
  const rows = [...scroller.querySelectorAll('[data-mid]')].filter((row) => selection.intersectsNode(row))
  if (rows.length < 2) return undefined

  const messages = rows.flatMap((row, index): CopyMessage[] => {
    const message = messageOf(row.getAttribute('data-mid') ?? '')
    if (!message) return []
    if (row.classList.contains('blocked-collapsed')) return [{ ...message, hiddenAs: 'Blocked message' }]
    // Rows come in document order, so only the first and last can be partly selected. A row
    // without a body element counts as whole.
    const body = index === 0 || index === rows.length - 1 ? row.querySelector(BODY) : null
    const part = body ? coveredPart(selection, body) : 'all'
    if (part === 'none') return []
    return [part === 'all' ? message : { ...message, partialText: part.words }]
  })
  // Counted again, because rows without a message or without selected words have dropped out.
  return messages.length < 2 ? undefined : formatMessagesForCopy(messages)
}
