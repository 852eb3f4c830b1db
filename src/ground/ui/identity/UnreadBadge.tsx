import { classNames } from '../controls/index.ts'

const BADGE_CAP = 9

export interface UnreadTally {
  count: number
  mentions: number
}

const unreadBadgeText = ({ count, mentions }: UnreadTally, cap: number): string =>
  `${mentions > 0 ? '@' : ''}${count > cap ? `${cap}+` : count}`

export const unreadSpoken = ({ count, mentions }: UnreadTally): string =>
  mentions > 0 ? `${count} unread, ${mentions} mention you` : `${count} unread`

interface UnreadBadgeProps extends Partial<UnreadTally> {
  className?: string
  /** For a badge on a control that already speaks the count. */
  ariaHidden?: boolean
  label?: string
}

export function UnreadBadge({ count = 0, mentions = 0, className, ariaHidden, label }: UnreadBadgeProps) {
  if (count <= 0) return null

  const tally = { count, mentions }
  const spoken = ariaHidden ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label ?? unreadSpoken(tally) }
  return (
    <span className={classNames('badge', mentions > 0 && 'mention', className)} {...spoken}>
      {unreadBadgeText(tally, BADGE_CAP)}
    </span>
  )
}
