/*
 * Turns the selected role into a draft and the draft into the patch that is sent. The live values
 * go into `useEchoedDraft`, and the patch is the difference between its draft and what the server
 * will have, so `dirty` simply means a patch that isn't empty. The same draft feeds the guard
 * against losing one's own rights, which `save` consults before sending. Without a role the form
 * creates one through the selection instead.
 */
import { canEditRole, type GrantScope } from '../../../../shared/communities/authority.ts'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import { bitsLostByRoleEdit } from '../../../../shared/communities/masks.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { EVERYONE_PINNED_PERMS } from '../../../../shared/permissions.ts'
import { pick } from '../../../ground/state/source.ts'
import { useCommunitiesApi } from '../context.ts'
import { useEchoedDraft } from './echoed-draft.ts'
import { changeLabels, draftFromRole, newRoleDraft, rebaseRoleDraft, rolePatch } from './role-draft.ts'
import { useSelfLossGuard } from './role-guards.ts'
import type { RoleSelection } from './use-role-selection.ts'

interface FormSetting {
  community: CommunityRecord
  scope: GrantScope
  myRoleIds: readonly string[]
  everyoneMask: number
  selection: RoleSelection
}

/** The draft of the selected role, and how it is saved. */
export function useRoleForm({ community, scope, myRoleIds, everyoneMask, selection }: FormSetting) {
  const { selected, selectedRole: role } = selection
  const { updateRole, expected } = useCommunitiesApi(pick('updateRole', 'expected'))
  const isCompany = isCompanyCommunity(community.kind)
  // No role means the form for a new one, which has no existing rank to check.
  const editable = !role || canEditRole(role, scope)

  const live = role ? draftFromRole(role) : newRoleDraft(everyoneMask, scope.grantable)
  const subject = {
    key: selected,
    live,
    expected() {
      if (!role) return live
      const update = { type: 'community-role-update', communityId: community.id, roleId: role.id, ...live } as const
      return draftFromRole({ ...role, ...expected(update) })
    },
    isNew: !role,
    editable,
    rebase: rebaseRoleDraft,
  }
  const { serverWillHave, awaitEcho, ...echoed } = useEchoedDraft(subject)
  // Zero for other roles, so adding it to their mask changes nothing.
  const pinned = role?.managed ? EVERYONE_PINNED_PERMS : 0
  // A role that can't be edited gets an empty patch, so it is never dirty and `save` sends nothing
  // for it.
  const patch = editable ? rolePatch(echoed.draft, serverWillHave, pinned) : {}
  const dirty = Object.keys(patch).length > 0

  const mask = echoed.draft.permissions | pinned
  const standing = { isOwner: scope.isOwner, roles: community.roles, assignedRoleIds: myRoleIds }
  const selfLoss = bitsLostByRoleEdit({ ...standing, roleId: selected, draft: mask })
  const { confirmLoss, ...guard } = useSelfLossGuard(`${selected} ${mask}`, selfLoss, isCompany)

  return {
    ...echoed,
    ...guard,
    editable,
    dirty,
    changes: role ? changeLabels(patch, serverWillHave, isCompany) : ['New role'],
    save() {
      // `createPending` keeps a second press from asking for the same new role again.
      if (!echoed.draft.name.trim() || selection.createPending) return
      if (!role) return selection.create(echoed.draft)
      // The order matters: an unchanged draft returns before `confirmLoss` is called, so it never
      // asks for a confirmation.
      if (!dirty || !confirmLoss()) return
      updateRole(community.id, role.id, patch)
      guard.cancelArm()
      awaitEcho(patch)
    },
    discard() {
      guard.cancelArm()
      echoed.discard()
      // Leaves the form for a new role and goes back to the default. An existing role stays open
      // with its draft discarded.
      if (!role) selection.open(null)
    },
  }
}
