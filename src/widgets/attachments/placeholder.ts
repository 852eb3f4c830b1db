import { useMemo } from 'react'
import { thumbHashToDataURL } from 'thumbhash'
import { MAX_BLURHASH_LEN } from '../../../shared/media/attachments.ts'

const THUMBHASH_HEADER_BYTES = 5

/** Nothing for a text that is no ThumbHash. */
function thumbhashToDataUrl(text = ''): string | undefined {
  if (text.length > MAX_BLURHASH_LEN) return undefined
  try {
    const hash = Uint8Array.from(atob(text), (byte) => byte.charCodeAt(0))
    return hash.length > THUMBHASH_HEADER_BYTES ? thumbHashToDataURL(hash) : undefined
  } catch {
    return undefined
  }
}

export const usePlaceholderUrl = (blurhash: string | undefined) =>
  useMemo(() => thumbhashToDataUrl(blurhash), [blurhash])
