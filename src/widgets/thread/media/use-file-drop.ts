import { type DragEvent, useState } from 'react'

/** Files dragged over a thread. The depth counts enters and leaves, which also come from every child. */
export function useFileDrop(accept: boolean, onFiles: (files: readonly File[]) => void) {
  const [depth, setDepth] = useState(0)
  const dragging = depth > 0

  const dragHandlers = {
    onDragEnter(event: DragEvent) {
      if (!accept || !event.dataTransfer.types.includes('Files')) return
      event.preventDefault()
      setDepth((before) => before + 1)
    },
    onDragOver(event: DragEvent) {
      if (!dragging) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
    },
    onDragLeave: () => setDepth((before) => Math.max(0, before - 1)),
    onDrop(event: DragEvent) {
      if (!dragging) return
      event.preventDefault()
      setDepth(0)
      const files = [...event.dataTransfer.files]
      if (accept && files.length > 0) onFiles(files)
    },
  }
  return { dragging, dragHandlers }
}
