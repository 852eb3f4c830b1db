import { memo, useState } from 'react'
import type { JumboTier } from '../../../shared/emoji/code-points.ts'
import { twemojiFilename } from '../../../shared/emoji/files.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import './emoji.css'

/** Makes an element the row of a body that is drawn large. */
export const JUMBO_CLASS: Record<JumboTier, string> = { lg: 'jumbo-lg', md: 'jumbo-md', sm: 'jumbo-sm' }

const twemojiUrl = (emoji: string): string => `./twemoji/${twemojiFilename(emoji)}.png`

export interface EmojiProps {
  char: string
  className?: string
  /** Load the picture only when it comes near the visible area. */
  lazy?: boolean
}

/** An emoji as a picture, the same on every machine; as text where there is no picture of it. */
export const Emoji = memo(function Emoji({ char, className, lazy }: EmojiProps) {
  const [failed, setFailed] = useState<string>()
  if (failed === char) return char
  return (
    <img
      className={classNames('twemoji', className)}
      loading={lazy ? 'lazy' : undefined}
      decoding="async"
      draggable={false}
      src={twemojiUrl(char)}
      alt={char}
      onError={() => setFailed(char)}
    />
  )
})
