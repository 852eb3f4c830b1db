/*
 * Picks the buttons that suit how the viewer stands to the person on the card. Messages and calls
 * are handed to the caller, while requests and answers go straight to the friends API. No state is
 * kept here: after a click the buttons change only when a new `relationship` comes in from
 * outside.
 */
import MessageCircle from 'lucide-react/icons/message-circle'
import Phone from 'lucide-react/icons/phone'
import UserPlus from 'lucide-react/icons/user-plus'
import Video from 'lucide-react/icons/video'
import { isolate } from '../../../../shared/bidi.ts'
import { unreachable } from '../../../../shared/unreachable.ts'
import type { CallKind } from '../../../domains/calls/index.ts'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import { pick } from '../../../ground/state/source.ts'
import { Button, IconButton } from '../../../ground/ui/controls/index.ts'
import type { Relationship } from './resolve.ts'

export interface FriendReach {
  onMessage(): void
  /**
   * Leaving this out removes both call buttons.
   */
  onCall?(kind: CallKind): void
}

interface ProfileActionsProps extends FriendReach {
  /**
   * The type keeps out `self` and `blocked`, so the caller has to deal with those before rendering
   * this.
   */
  relationship: Exclude<Relationship, 'self' | 'blocked'>
  userId: string
  name: string
  /**
   * May be missing at first. Adding a friend goes by handle, whereas answering a request goes by
   * `userId`.
   */
  handle?: string
}

/**
 * Every case begins with a `Button`, so the focus stays on it when the relationship changes. For the same reason the
 * second click of a double click must do nothing.
 */
export function ProfileActions({ relationship, userId, name, handle, onMessage, onCall }: ProfileActionsProps) {
  const { addFriend, respondFriend } = useFriendsApi(pick('addFriend', 'respondFriend'))
  switch (relationship) {
    case 'friend':
      return (
        <>
          <Button variant="primary" singleClick onClick={() => onMessage()}>
            <MessageCircle className="icon" aria-hidden />
            Message
          </Button>
          {onCall && <IconButton icon={Phone} label="Voice call" onClick={() => onCall('voice')} />}
          {onCall && <IconButton icon={Video} label="Video call" onClick={() => onCall('video')} />}
        </>
      )
    // Both answers are the same call, with `true` to accept and `false` to decline.
    case 'incoming':
      return (
        <>
          <Button variant="primary" singleClick onClick={() => respondFriend(userId, true)}>
            Accept
          </Button>
          <Button variant="ghost" singleClick onClick={() => respondFriend(userId, false)}>
            Decline
          </Button>
        </>
      )
    // `unavailable` rather than `disabled`, as a natively disabled button can't take the focus
    // that may still be here from the click on "Add friend".
    case 'outgoing':
      return (
        <Button unavailable title="Friend request already sent">
          Request sent
        </Button>
      )
    // Until the handle is there, the button says so in its title, and the handler checks again so
    // that `addFriend` never gets an empty one.
    case 'none':
      return (
        <Button
          variant="primary"
          singleClick
          unavailable={!handle}
          title={handle ? `Add ${isolate(name)} as a friend` : 'Loading…'}
          onClick={() => handle && addFriend(handle)}
        >
          <UserPlus className="icon" aria-hidden />
          Add friend
        </Button>
      )
    // Each relationship the props allow has its case above, so the value is of type `never` here.
    // One added to the type later would arrive in this branch.
    default:
      return unreachable(relationship)
  }
}
