/** What goes to the clipboard, in both forms at once. */
export interface CopyText {
  plain: string
  html: string
}

export const SPOILER_COPY = '[spoiler]'
export const LONG_COPY_MARKER = '[…message continues — open it to copy all of it]'

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/**
 * All signs are replaced in one pass, so the ampersand of a new entity isn't escaped again. Quotes
 * are included because the result also goes into attributes.
 */
export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (char) => ENTITIES[char] ?? char)

/**
 * Escaping must come first, or the inserted break elements would be escaped as well.
 */
export const htmlLines = (text: string): string => escapeHtml(text).replaceAll('\n', '<br>')

/**
 * A caller that passes its own html must have escaped it already.
 */
export const line = (plain: string, html = htmlLines(plain)): CopyText => ({ plain, html: `<div>${html}</div>` })

export const italicLine = (text: string): CopyText => line(text, `<i>${escapeHtml(text)}</i>`)
