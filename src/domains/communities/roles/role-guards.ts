// Warnings about what a role's permissions would do to the person who saves them, or to those who hold the role.
import { systemClock } from '../../../../shared/clock.ts'
import { permMetaFor } from '../../../../shared/communities/permission-labels.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { hasPerm, PERM } from '../../../../shared/permissions.ts'
import { labelsIn } from './permission-rows.ts'
import { COMPANY_RANK_SENSITIVE_PERMS, RANK_SENSITIVE_PERMS } from './role-draft.ts'
import { useStateFor } from './use-state-for.ts'

/** A confirming press this soon after the first one is the second half of a double click. */
const DOUBLE_CLICK_GUARD_MS = 500

/** `selfLoss`: the bits that the save takes from the member. Another `draftKey` or loss disarms the guard. */
export function useSelfLossGuard(draftKey: string, selfLoss: number, isCompany: boolean) {
  const [armedAt, setArmedAt] = useStateFor<number | null>(`${draftKey} ${selfLoss}`, null)
  return {
    lossArmed: armedAt !== null,
    selfLossText: hasPerm(selfLoss, PERM.ADMINISTRATOR)
      ? 'Administrator (and everything it grants)'
      : labelsIn(selfLoss, permMetaFor(isCompany)).join(', '),
    losesThisPane: hasPerm(selfLoss, PERM.MANAGE_ROLES),
    cancelArm: () => setArmedAt(null),
    /** Takes a press on Save, and returns whether the save may go on. */
    confirmLoss(): boolean {
      if (selfLoss === 0) return true
      const now = systemClock.monotonic()
      if (armedAt === null) setArmedAt(now)
      return now - (armedAt ?? now) >= DOUBLE_CLICK_GUARD_MS
    },
  }
}

interface Placed {
  /** None for a new role, which lands at the bottom. */
  role: RoleRecord | undefined
  mask: number
  ladder: readonly RoleRecord[]
  isMovable(role: RoleRecord): boolean
  isCompany: boolean
}

/** Whether a role with powers over members lies at the bottom, under such a role that it could be moved above. */
export function exposureOf({ role, mask, ladder, isMovable, isCompany }: Placed): 'new' | 'existing' | null {
  const sensitive = RANK_SENSITIVE_PERMS | (isCompany ? COMPANY_RANK_SENSITIVE_PERMS : 0)
  if ((mask & sensitive) === 0 || (role && role !== ladder.at(-1))) return null
  const above = ladder.filter(({ rank }) => !role || rank > role.rank)
  if (!above.some((other) => isMovable(other) && (other.permissions & sensitive) !== 0)) return null
  return role ? 'existing' : 'new'
}

export const powersText = (isCompany: boolean): string =>
  isCompany ? 'kick members, manage roles, or manage positions, schedules or leave' : 'kick members or manage roles'
