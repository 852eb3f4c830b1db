// A message in one line, for conversation rows and notifications.
import { isolate } from '../../../shared/bidi.ts'
import type { PreviewKind } from '../../../shared/frames/index.ts'
import { cutText } from '../../../shared/text.ts'

export const ATTACHMENT_PREVIEW = '📷 Attachment'
const PREVIEW_LENGTH = 140

export function previewBody(body: string, kind: PreviewKind = 'text'): string {
  if (kind === 'call') return ''
  return kind === 'attachment' ? ATTACHMENT_PREVIEW : cutText(body.trim(), PREVIEW_LENGTH)
}

export function previewLine(body: string, kind: PreviewKind = 'text', author?: string): string {
  if (kind === 'call') return author ? `${isolate(author)} started a group call` : 'Started a group call'
  const text = previewBody(body, kind)
  return author && text ? `${isolate(author)}: ${isolate(text)}` : text
}
