import { useEffect, useRef, useState } from 'react'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import type { MessageBubbleProps } from './types.ts'

/** Not a long message: only its beginning is here, and saving that would cut off the rest. */
export const isEditable = (message: ChatMessage, selfId: string): boolean =>
  message.fromUserId === selfId && !message.forwardedFrom && message.fullLen === undefined

/** An edit that the server refused, with the words that it had. */
export interface RefusedEdit {
  text: string
  reason: string
}

/** Saves a row's edit, and opens the box again with the same words when the server refuses them. */
export function useRowEdit({ m, editRejected, onEdit, onEditingChange, onClearEditRejection }: MessageBubbleProps) {
  const lastSubmit = useRef<string | null>(null)
  const [refused, setRefused] = useState<RefusedEdit | null>(null)

  const reopen = useStable((reason: string) => {
    onClearEditRejection(m.id)
    if (lastSubmit.current === null) return
    setRefused({ text: lastSubmit.current, reason })
    onEditingChange(m.id, true)
  })
  useEffect(() => {
    if (editRejected !== undefined) reopen(editRejected)
  }, [editRejected, reopen])

  return {
    refused,
    open: () => onEditingChange(m.id, true),
    close() {
      setRefused(null)
      onEditingChange(m.id, false)
    },
    save(body: string, baseEditedAt: number) {
      lastSubmit.current = body
      onEdit(m.id, body, m.mentions?.filter(({ name }) => body.includes(`@${name}`)) ?? [], baseEditedAt)
    },
  }
}
