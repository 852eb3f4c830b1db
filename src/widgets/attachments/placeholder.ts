import { useMemo } from 'react'
import { thumbHashToDataURL } from 'thumbhash'
import { MAX_BLURHASH_LEN } from '../../../shared/media/attachments.ts'
import { base64ToBytes } from '../../domains/media/index.ts'

const THUMBHASH_HEADER_BYTES = 5

/** Nothing for a text that is no ThumbHash. */
function thumbhashToDataUrl(text = ''): string | undefined {
  if (text.length > MAX_BLURHASH_LEN) return undefined
  try {
    const hash = base64ToBytes(text)
    return hash && hash.length > THUMBHASH_HEADER_BYTES ? thumbHashToDataURL(hash) : undefined
  } catch {
    return undefined
  }
}

export const usePlaceholderUrl = (blurhash: string | undefined) =>
  useMemo(() => thumbhashToDataUrl(blurhash), [blurhash])
