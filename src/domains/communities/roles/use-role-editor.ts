/*
 * Joins the hooks of the roles pane into one model, each building on the one before: the order
 * gives the displayed roles, the selection picks one of them, the form holds its draft, and the
 * permission rows are worked out from that draft. Each edit goes through `change`, which fixes the
 * selection and withdraws an open question about switching before it touches the draft. Picking
 * another role opens it directly, or with unsaved changes leaves it in `pendingSwitch` until the
 * user decides.
 */
import { useMemo } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import { permMetaFor } from '../../../../shared/communities/permission-labels.ts'
import type { CommunityRecord, RoleRecord } from '../../../../shared/frames/index.ts'
import type { Roster } from '../types.ts'
import { useGrantScope, useRoster } from '../use-rights.ts'
import { roleSummary } from './permission-rows.ts'
import { EVERYONE_WARN_PERMS, type RoleDraft } from './role-draft.ts'
import { exposureOf, powersText } from './role-guards.ts'
import { usePermissionRows } from './use-permission-rows.ts'
import { useRoleForm } from './use-role-form.ts'
import { useRoleDrag, useRoleOrder } from './use-role-order.ts'
import { isSelectable, type RoleSelection, useRoleSelection } from './use-role-selection.ts'
import { useStateFor } from './use-state-for.ts'

/** Everything behind the roles pane. `suspended`: the settings page shows search results in its place. */
export function useRoleEditor(community: CommunityRecord, selfId: string, suspended = false) {
  const scope = useGrantScope(community, selfId)
  const roster = useRoster(community.id)
  const isCompany = isCompanyCommunity(community.kind)
  // Also empty while the roster isn't loaded, so an empty list doesn't prove that the member has
  // no roles. `rosterKnown` tells the difference.
  const myRoleIds = roster?.[selfId]?.roleIds ?? []

  const order = useRoleOrder(community, scope)
  const everyoneMask = order.everyoneRole?.permissions ?? 0
  const selection = useRoleSelection(community, order.roles, scope)
  const { selected, selectedRole, pin } = selection
  const isEveryone = selectedRole?.managed ?? false
  // `edit` is taken out of the form so that it doesn't reach the returned model, where it would
  // let a caller bypass `change`.
  const { edit, ...form } = useRoleForm({ community, scope, myRoleIds, everyoneMask, selection })
  const { draft, editable } = form
  const switching = useSwitching({ ...selection, ...form, roles: order.roles, suspended })
  // For the managed role the draft is itself the everyone mask, so 0 is passed as the mask beneath
  // it. The key holds both values, which clears the filter when another role opens and when search
  // results take over the pane or leave it.
  const rows = usePermissionRows(
    community,
    { draft: draft.permissions, everyone: isEveryone ? 0 : everyoneMask, grantable: scope.grantable, editable },
    `${selected} ${suspended}`,
  )

  function change(fields: (draft: RoleDraft) => Partial<RoleDraft>) {
    pin()
    switching.keepEditing()
    edit((draft) => ({ ...draft, ...fields(draft) }))
  }
  const pinning =
    <Args extends unknown[]>(act: (...args: Args) => void) =>
    (...args: Args) => {
      // A move can change which role is the default, so the selection is fixed before the order
      // changes.
      pin()
      act(...args)
    }

  return {
    ...order,
    ...useRoleDrag(),
    ...selection,
    ...switching,
    ...form,
    ...rows,
    community,
    isOwner: scope.isOwner,
    myMaxRank: scope.myMaxRank,
    roster,
    rosterKnown: roster !== undefined,
    myRoles: order.ladder.filter(({ id }) => myRoleIds.includes(id)),
    holders: useHolders(roster),
    summary: (role: RoleRecord) => roleSummary(role, everyoneMask, permMetaFor(isCompany)),
    moveByKey: pinning(order.moveByKey),
    commitOrder: pinning(order.commitOrder),
    selectedName: selectedRole ? selectedRole.name || 'Role' : draft.name.trim() || 'New role',
    isEveryone,
    identityEditable: editable && !isEveryone,
    setName: (name: string) => change(() => ({ name })),
    setColor: (color: string) => change(() => ({ color })),
    // With permissions 5, switching bit 2 on gives 7, and switching bit 4 off gives 1.
    setBit: (bit: number, on: boolean) =>
      change(({ permissions }) => ({ permissions: on ? permissions | bit : permissions & ~bit })),
    everyoneAdds: isEveryone ? draft.permissions & ~everyoneMask & EVERYONE_WARN_PERMS : 0,
    exposure: exposureOf({ ...order, role: selectedRole, mask: draft.permissions, isCompany }),
    powers: powersText(isCompany),
  }
}

export type RoleEditorModel = ReturnType<typeof useRoleEditor>

interface Switchable extends Pick<RoleSelection, 'selected' | 'lostRole' | 'open'> {
  roles: readonly RoleRecord[]
  dirty: boolean
  suspended: boolean
  cancelArm(): void
}

/** Opens another role, but asks first while there are unsaved changes. */
function useSwitching({ selected, lostRole, open, roles, dirty, suspended, cancelArm }: Switchable) {
  // Keyed by `suspended`, so the view is back at the detail after the search as well.
  const [view, setView] = useStateFor<'detail' | 'master'>(suspended, 'detail')
  // The question lapses when the selection changes or when the draft turns clean, because it was
  // asked about exactly that draft.
  const [asked, setAsked] = useStateFor<string | null>(`${selected} ${dirty}`, null)
  // The role asked about may be deleted while the question stands. Then there is nothing left to
  // open, and the question goes away.
  const pendingSwitch = isSelectable(asked, roles) ? asked : null

  return {
    view,
    setView,
    pendingSwitch,
    keepEditing: () => setAsked(null),
    select(id: string) {
      setView('detail')
      // Picking the open role again only withdraws the question. After a lost role, though,
      // `selected` is a mere stand-by that nobody picked, so it has to be opened properly.
      if (id === selected && !lostRole) return setAsked(null)
      if (!dirty) return open(id)
      cancelArm()
      setAsked(id)
    },
    discardAndOpen() {
      setView('detail')
      if (pendingSwitch) open(pendingSwitch)
    },
  }
}

/** The function that counts a role's members. It returns null until the roster is known. */
function useHolders(roster: Roster | undefined): (role: RoleRecord) => number | null {
  // Counts once per roster instead of once per role: members with roles [a, b] and [a] give a 2
  // and b 1. The managed role counts the whole roster without looking at `roleIds`.
  return useMemo(() => {
    if (!roster) return () => null
    const members = Object.values(roster)
    const counts = new Map<string, number>()
    for (const { roleIds } of members) for (const id of roleIds) counts.set(id, (counts.get(id) ?? 0) + 1)
    return (role: RoleRecord) => (role.managed ? members.length : (counts.get(role.id) ?? 0))
  }, [roster])
}
