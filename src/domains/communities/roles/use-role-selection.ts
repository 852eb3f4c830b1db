import { useState } from 'react'
import { canAssignRole, type GrantScope } from '../../../../shared/communities/authority.ts'
import type { CommunityRecord, RoleRecord } from '../../../../shared/frames/index.ts'
import { useCommunitiesApi } from '../context.ts'
import { useRoleCreation } from './use-role-creation.ts'
import { useStateFor } from './use-state-for.ts'

/** The selection of the form that creates a role. */
export const NEW_ROLE = 'new'

export const isSelectable = (id: string | null, roles: readonly RoleRecord[]): id is string =>
  id === NEW_ROLE || roles.some((role) => role.id === id)

/** Which role is open. Until one is picked, that is the highest one that the member may edit. */
export function useRoleSelection(community: CommunityRecord, roles: readonly RoleRecord[], scope: GrantScope) {
  const deleteRole = useCommunitiesApi((api) => api.deleteRole)
  const creation = useRoleCreation(community)
  const [picked, setPicked] = useState<string | null>(null)
  const [deleting, setDeleting] = useState<string | null>(null)
  const [focusNameSeq, setFocusNameSeq] = useState(0)

  /** Null returns to the default. */
  function open(id: string | null) {
    creation.forget()
    setPicked(id)
    if (id === NEW_ROLE) setFocusNameSeq(focusNameSeq + 1)
  }
  if (creation.landed) open(creation.landed.id)

  const staying = roles.filter(({ id }) => id !== deleting)
  const ownDefault = staying.find((role) => canAssignRole(role, scope))
  // Once it is open, no other takes its place by itself: the next tick would change that one's permissions.
  if (picked === null && ownDefault) setPicked(ownDefault.id)
  const pickedRole = roles.find(({ id }) => id === picked)
  const [opened, setOpened] = useState(pickedRole)
  if (pickedRole && pickedRole !== opened) setOpened(pickedRole)

  const isLost = picked !== null && !isSelectable(picked, roles)
  const selected = (isLost ? null : picked) ?? (ownDefault ?? staying[0])?.id ?? NEW_ROLE
  const selectedRole = roles.find(({ id }) => id === selected)
  const [confirmDel, setConfirmDel] = useStateFor(selected, false)

  return {
    selected,
    selectedRole,
    /** The open role was deleted elsewhere, and no other has been picked since. */
    lostRole: isLost ? opened : undefined,
    focusNameSeq,
    confirmDel,
    setConfirmDel,
    createPending: creation.pending,
    create: creation.create,
    open,
    /** Keeps the selection where it is when the default moves. */
    pin: () => setPicked(selected),
    del() {
      if (!selectedRole) return
      deleteRole(community.id, selected)
      setDeleting(selected)
      setConfirmDel(false)
      open(null)
    },
  }
}

export type RoleSelection = ReturnType<typeof useRoleSelection>
