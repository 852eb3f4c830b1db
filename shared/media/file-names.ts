import { cutText } from '../text.ts'

const MAX_FILE_NAME_LEN = 128
export const TRAILING_EXT_RE = /\.[a-z0-9]{1,5}$/i

/** Controls, direction marks and the like. The two joiners stay: scripts and emoji need them. */
const INVISIBLE =
  /[\p{Cc}\u00ad\u061c\u180e\u200b\u200e\u200f\u202a-\u202e\u2060-\u2064\u2066-\u206f\ufeff\ufff9-\ufffb]/gu

export const stripNameInvisible = (name: string): string => name.replace(INVISIBLE, '')

/** A name that shows what it is and names no folder. A long one keeps its extension. */
export function safeFileName(name = ''): string {
  const clean = stripNameInvisible(name).replace(/[/\\]/g, '_').trim()
  if (/^\.*$/.test(clean)) return 'file'
  if (clean.length <= MAX_FILE_NAME_LEN) return clean
  const ext = TRAILING_EXT_RE.exec(clean)?.[0] ?? ''
  return cutText(clean, MAX_FILE_NAME_LEN - ext.length) + ext
}

const VIEWABLE_EXT_RE = /\.(webp|jpe?g|png|gif|bmp|avif|hei[cf]|tiff?|mp4|m4v|webm|mov|mkv|avi)$/i

/** The system opens a saved copy by its extension, so a picture or video can't be called a program. */
export const viewableFileName = (name: string, ext: string): string =>
  VIEWABLE_EXT_RE.test(name) ? name : `${name}.${ext}`

const RECORDED_EXTS = new Map([
  ['audio/webm', 'webm'],
  ['video/webm', 'webm'],
  ['audio/mp4', 'm4a'],
])

const extOfRecording = (mime: string) => RECORDED_EXTS.get(mime) ?? 'mp4'

export const noteFileName = (kind: string, mime: string): string =>
  `${kind === 'voice' ? 'Voice message' : 'Video message'}.${extOfRecording(mime)}`

export const videoFileName = (name: string, mime: string): string => viewableFileName(name, extOfRecording(mime))
