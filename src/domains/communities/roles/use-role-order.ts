/*
 * Shows the community's roles by rank, with a move that is still on its way laid over them. Moves
 * by key and by drop both end in `sendOrder`, which keeps the pending order for display and sends
 * the complete order, not just the moved role. A later render drops the pending order once the
 * server's ranking shows that it has landed.
 */
import { useState } from 'react'
import { canAssignRole, type GrantScope } from '../../../../shared/communities/authority.ts'
import type { CommunityRecord, RoleRecord } from '../../../../shared/frames/index.ts'
import { useCommunitiesApi } from '../context.ts'
import {
  byRank,
  displayedRoles,
  hasLanded,
  type Order,
  orderOf,
  type PendingOrder,
  placedAbove,
  swapped,
  withOrderSent,
} from './role-order.ts'

/** The roles, highest first. A move shows at once, before the server has made it. */
export function useRoleOrder(community: CommunityRecord, scope: GrantScope) {
  const reorderRoles = useCommunitiesApi((api) => api.reorderRoles)
  const [pendingOrder, setPendingOrder] = useState<PendingOrder | null>(null)
  const [moveNote, setMoveNote] = useState('')

  const ranked = byRank(community.roles)
  // This pass still uses the old pending order below, but React repeats the render with null
  // before anything is shown.
  if (pendingOrder && hasLanded(pendingOrder, orderOf(ranked))) setPendingOrder(null)
  const roles = displayedRoles(ranked, pendingOrder)
  const isMovable = (role: RoleRecord) => canAssignRole(role, scope)

  function sendOrder(order: Order) {
    setPendingOrder(withOrderSent(pendingOrder, orderOf(ranked), order))
    reorderRoles(community.id, order)
  }

  return {
    roles,
    ladder: roles.filter((role) => !role.managed),
    everyoneRole: roles.find((role) => role.managed),
    isMovable,
    moveNote,
    moveByKey(id: string, direction: -1 | 1) {
      // Roles that can't be moved are skipped. With A, B, C and B fixed, moving C up swaps it with
      // A and the note says position 1 of 3.
      const movable = roles.filter(isMovable)
      const role = movable.find((role) => role.id === id)
      if (!role) return
      // Before the first or past the last index this is undefined, which means the role is already
      // at that end.
      const neighbour = movable[movable.indexOf(role) + direction]
      const end = direction < 0 ? 'at the top' : 'at the bottom'
      if (!neighbour) return setMoveNote(`${role.name} is already ${end} of the roles you can move.`)
      setMoveNote(`${role.name} moved to position ${roles.indexOf(neighbour) + 1} of ${roles.length}.`)
      sendOrder(swapped(orderOf(roles), id, neighbour.id))
    },
    /** Puts the role directly above the target. */
    commitOrder(id: string, targetId: string) {
      const order = placedAbove(orderOf(roles), id, targetId)
      // Without a resulting order nothing is sent and the display stays as it is.
      if (order) sendOrder(order)
    },
  }
}

export function useRoleDrag() {
  const [dragId, setDragId] = useState<string | null>(null)
  const [overId, setOverId] = useState<string | null>(null)
  const endDrag = () => {
    setDragId(null)
    setOverId(null)
  }
  return { dragId, overId, setDragId, setOverId, endDrag }
}
