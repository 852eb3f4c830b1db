/*
 * Offers removing and blocking as functions that take a person, ask through the confirm dialog and
 * act only on a yes. The caller needs no question of its own.
 */
import { blockUserConfirm, removeFriendConfirm, useFriendsApi } from '../../domains/friends/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { pick } from '../../ground/state/source.ts'
import { useConfirm } from '../../ground/ui/feedback/index.ts'
import type { ProfileTarget } from './profile-viewer.ts'

/** The two ways to end a friendship. Each asks first. */
export function useFriendActions() {
  const friends = useFriendsApi(pick('removeFriend', 'blockUser'))
  const confirm = useConfirm()
  return {
    removeFriend: useStable(async ({ userId, displayName }: ProfileTarget) => {
      // The name serves the question alone; the store gets the id. A refusal ends here without any
      // call.
      if (await confirm(removeFriendConfirm(displayName))) friends.removeFriend(userId)
    }),
    blockUser: useStable(async ({ userId, displayName }: ProfileTarget) => {
      if (await confirm(blockUserConfirm(displayName))) friends.blockUser(userId)
    }),
  }
}
