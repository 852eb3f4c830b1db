import type { ClipboardEvent } from 'react'
import type { ComposerAttach } from './types.ts'

/** For the capture phase. A paste that holds pictures stages them, and the editor doesn't see its text. */
export function takePastedImages(event: ClipboardEvent, attach: ComposerAttach | undefined): void {
  const images = [...event.clipboardData.files].filter(({ type }) => type.startsWith('image/'))
  if (!attach || attach.disabled || images.length === 0) return
  event.preventDefault()
  event.stopPropagation()
  attach.onFiles(images)
}
