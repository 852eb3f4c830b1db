import type { ClipboardEvent } from 'react'
import { type CopyMessage, threadCopyText } from '../../../domains/markup/index.ts'

/** Copies a selection over several rows as a transcript. A selection within one message is left to the browser. */
export function copyRows(event: ClipboardEvent, messageOf: (id: string) => CopyMessage | null | undefined): void {
  const selection = document.getSelection()
  if (!selection?.rangeCount || selection.isCollapsed) return
  const text = threadCopyText(selection.getRangeAt(0), event.currentTarget, messageOf)
  if (!text) return
  event.preventDefault()
  event.clipboardData.setData('text/plain', text.plain)
  event.clipboardData.setData('text/html', text.html)
}
