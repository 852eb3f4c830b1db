import { ATTACHMENT_PREVIEW } from '../../ground/chat/previews.ts'

/** What stands for a message where it is quoted. One without words has only attachments. */
export const snippetOf = (body: string | undefined): string => body?.trim() || ATTACHMENT_PREVIEW
