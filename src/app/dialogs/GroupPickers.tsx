import { useFriendsApi } from '../../domains/friends/index.ts'
import { groupLabel, useGroupsApi } from '../../domains/groups/index.ts'
import { MemberPicker } from '../../widgets/forwarding/index.ts'

export function NewGroupPicker({ seed, onClose }: { seed?: string; onClose(): void }) {
  const { friends } = useFriendsApi()
  const { createGroup } = useGroupsApi()
  return (
    <MemberPicker
      title="New group"
      friends={friends}
      locked={seed ? [seed] : []}
      withName
      confirmLabel="Create group"
      onConfirm={(ids, name) => {
        createGroup(ids, name)
        onClose()
      }}
      onCancel={onClose}
    />
  )
}

export function AddToGroupPicker({ groupId, selfId, onClose }: { groupId: string; selfId: string; onClose(): void }) {
  const { friends } = useFriendsApi()
  const { groups, addGroupMember } = useGroupsApi()
  const group = groups[groupId]
  if (!group) return null
  return (
    <MemberPicker
      title={`Add to ${groupLabel(group, selfId)}`}
      friends={friends.filter((friend) => !group.members.some(({ userId }) => userId === friend.userId))}
      confirmLabel="Add"
      onConfirm={(ids) => {
        for (const id of ids) addGroupMember(groupId, id)
        onClose()
      }}
      onCancel={onClose}
    />
  )
}
