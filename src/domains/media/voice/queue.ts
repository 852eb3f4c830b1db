import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'

const MAX_UP_NEXT = 99
const MAX_PASSED_OVER = 64

interface VoiceHistoryItem {
  senderId: string
  attachments?: readonly Pick<AttachmentDescriptor, 'kind' | 'mediaId'>[]
}

/** A conversation's loaded messages, oldest first. */
export type VoiceHistory = () => readonly VoiceHistoryItem[]

interface QueueRules {
  selfId: string | null
  played(mediaId: string): boolean
  isDrawn(mediaId: string): boolean
}

/** The notes that play after `mediaId`, in their order: other people's, unplayed, and drawn in the thread. */
export function voiceQueueAfter(messages: readonly VoiceHistoryItem[], mediaId: string, rules: QueueRules): string[] {
  const notes = messages.flatMap(({ senderId, attachments = [] }) =>
    attachments.filter(({ kind }) => kind === 'voice').map((note) => ({ id: note.mediaId, senderId })),
  )
  const current = notes.findIndex(({ id }) => id === mediaId)
  if (current < 0) return []

  const queue = new Set<string>()
  let passedOver = 0
  for (const { id, senderId } of notes.slice(current + 1)) {
    if (senderId === rules.selfId || rules.played(id)) continue
    passedOver = rules.isDrawn(id) ? 0 : passedOver + 1
    if (passedOver === 0) queue.add(id)
    if (passedOver === MAX_PASSED_OVER || queue.size === MAX_UP_NEXT) break
  }
  return [...queue]
}
