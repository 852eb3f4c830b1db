import type { ChatMessage, PreviewKind } from '../../../shared/frames/index.ts'
import { previewKindOf } from '../../ground/chat/previews.ts'

export const HIDDEN_CONTENT_PREVIEW = 'New message'

type Previewed = Pick<ChatMessage, 'body' | 'attachments'> & { kind?: string }

export const previewKindOfMessage = (message: Previewed): PreviewKind =>
  previewKindOf(message.body, Boolean(message.attachments?.length), message.kind === 'call')

export const toOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()
