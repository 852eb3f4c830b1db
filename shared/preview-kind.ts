import type { ChatMessage, PreviewKind } from './frames/index.ts'

interface Previewed extends Pick<ChatMessage, 'body' | 'kind'> {
  attachments?: readonly unknown[]
}

/** How a message shows in one line, in a conversation's row and in a notification. */
export function previewKindOfMessage({ body, attachments = [], kind }: Previewed): PreviewKind {
  if (kind === 'call') return 'call'
  return attachments.length > 0 && !body.trim() ? 'attachment' : 'text'
}
