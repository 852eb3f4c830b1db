import { unreachable } from '../../../shared/unreachable.ts'
import { useStable } from '../../ground/state/latest.ts'
import { focusCalendarMyTime, focusCalendarRequest } from '../calendar/index.ts'
import { requestFriendsPending } from '../friends/index.ts'
import { parseNotificationTag } from '../notifications/index.ts'
import type { Navigations } from './use-call-foreground.ts'

type TagNavigations = Omit<Navigations, 'navMyCalendar'>

/** Returns the function that opens the place named by a notification's tag. A malformed tag does nothing. */
export const useNotificationNav = (nav: TagNavigations) => useStable((tag: string) => follow(tag, nav))

function follow(tag: string, nav: TagNavigations) {
  const target = parseNotificationTag(tag)
  if (!target) return

  switch (target.kind) {
    case 'friends':
      requestFriendsPending()
      return nav.navFriends()
    case 'dm':
      return nav.navFriend(target.userId)
    case 'sdm':
      return nav.navSecret(target.userId)
    case 'group':
      return nav.navGroup(target.groupId)
    case 'channel':
      return nav.navChannel(target.communityId, target.channelId)
    case 'event':
      return nav.navCommunity(target.communityId)
    case 'time':
      focusCalendarRequest(target.communityId, target.requestId)
      return nav.navCalendar(target.communityId)
    case 'mytime':
      focusCalendarMyTime(target.communityId)
      return nav.navCalendar(target.communityId)
    default:
      return unreachable(target)
  }
}
