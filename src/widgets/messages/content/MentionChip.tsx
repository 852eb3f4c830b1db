/*
 * Draws a mention in a message: for a bot a plain label with a badge, for anyone else a button
 * that opens the profile.
 */
import type { MouseEvent, ReactNode } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { MENTION_CLASS } from '../../../../shared/markup/tree.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { BotChip, useProfileViewer } from '../../people/index.ts'

interface MentionChipProps {
  userId: string | undefined
  name: string
  me: boolean
  bot: boolean
  children: ReactNode
}

export function MentionChip({ userId, name, me, bot, children }: MentionChipProps) {
  const { openProfile } = useProfileViewer()
  // A bot's mention has no click handler, so a click on it goes on to whatever is around it.
  if (bot) {
    return (
      <span className={`${MENTION_CLASS} bot`}>
        {children}
        <BotChip small />
      </span>
    )
  }

  function onClick(event: MouseEvent) {
    event.preventDefault() // or a link around the chip would be followed too
    // Without a `userId` the button stays and still cancels the click, but opens nothing. An empty
    // name is passed on as "Unknown".
    if (userId) openProfile({ userId, displayName: name || 'Unknown', avatarAccent: 'default' })
  }
  return (
    <button
      type="button"
      className={classNames(MENTION_CLASS, me && 'me')}
      title={name ? `View ${isolate(name)}'s profile` : undefined}
      onClick={onClick}
    >
      {children}
    </button>
  )
}
