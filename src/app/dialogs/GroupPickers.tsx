/*
 * Offers the person's friends in a member picker, either to start a group or to add to an existing
 * one. Both dialogs read friends and groups from their domains, act on confirm and then ask the
 * caller to close them; neither holds its own open state.
 */
import { useEffect } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { groupLabel, useGroupsApi } from '../../domains/groups/index.ts'
import { pick } from '../../ground/state/source.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { MemberPicker } from '../../widgets/forwarding/index.ts'

export function NewGroupPicker({ seed, onClose }: { seed?: string; onClose(): void }) {
  const friends = useFriendsApi((api) => api.friends)
  const createGroup = useGroupsApi((api) => api.createGroup)
  return (
    <LazyIsland onFail={onClose}>
      <MemberPicker
        title="New group"
        friends={friends}
        locked={seed ? [seed] : []}
        withName
        confirmLabel="Create group"
        onConfirm={(ids, name) => {
          // Nothing is awaited: the dialog closes at once, whatever becomes of the request.
          createGroup(ids, name)
          onClose()
        }}
        onCancel={onClose}
      />
    </LazyIsland>
  )
}

export function AddToGroupPicker({ groupId, selfId, onClose }: { groupId: string; selfId: string; onClose(): void }) {
  const friends = useFriendsApi((api) => api.friends)
  const { groups, addGroupMember } = useGroupsApi(pick('groups', 'addGroupMember'))
  const group = groups[groupId]
  const isGone = !group
  // Otherwise it would reappear when the person is added to the group again.
  useEffect(() => {
    if (isGone) onClose()
  }, [isGone, onClose])
  // Must stay below the hooks. The effect above still runs after this empty render, and that is
  // what closes the dialog.
  if (!group) return null
  return (
    <LazyIsland onFail={onClose}>
      <MemberPicker
        title={`Add to ${isolate(groupLabel(group, selfId))}`}
        friends={friends.filter((friend) => !group.members.some(({ userId }) => userId === friend.userId))}
        confirmLabel="Add"
        onConfirm={(ids) => {
          // One request per person, so three chosen friends make three calls. The list above
          // already leaves out friends who are members.
          for (const id of ids) addGroupMember(groupId, id)
          onClose()
        }}
        onCancel={onClose}
      />
    </LazyIsland>
  )
}
