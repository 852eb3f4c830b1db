export const HIDDEN_CONTENT_PREVIEW = 'New message'

export const toOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()
