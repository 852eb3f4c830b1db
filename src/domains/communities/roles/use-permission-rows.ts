/*
 * Works out which permission rows the role editor lists and how each one stands for the draft in
 * `edit`. The sections are returned unfiltered, and the caller asks `rowShown` about each row. The
 * counts cover all drawn rows whatever the filter says, while `anyShown` tells whether the filter
 * leaves a row at all.
 */
import { policyDeniedBits } from '../../../../shared/communities/features.ts'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import { type RoleEdit, rolePermRowState } from '../../../../shared/communities/masks.ts'
import {
  apartPermsFor,
  type PermLabel,
  permMetaFor,
  permSectionsFor,
} from '../../../../shared/communities/permission-labels.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { labelsIn, matchesFilter } from './permission-rows.ts'
import { useStateFor } from './use-state-for.ts'

/** The role editor's permission rows and their filter, which is cleared whenever `filterKey` changes. */
export function usePermissionRows(community: CommunityRecord, edit: RoleEdit, filterKey: string) {
  const [filter, setFilter] = useStateFor(filterKey, '')
  const [onlyMine, setOnlyMine] = useStateFor(filterKey, false)
  const isCompany = isCompanyCommunity(community.kind)
  const drawn = permMetaFor(isCompany)
  const switchedOff = policyDeniedBits(community.disabledFeatures)

  const rowState = (bit: number) => rolePermRowState(bit, edit)
  // A row locked for another reason is not clamped, so it isn't counted here and `onlyMine`
  // doesn't hide it.
  const isClamped = ({ bit }: PermLabel) => rowState(bit).lockReason === 'not-grantable'
  // Both filters must let a row through: a clamped row stays hidden under `onlyMine` even when its
  // text matches.
  const rowShown = (row: PermLabel) => !(onlyMine && isClamped(row)) && matchesFilter(row, filter)

  return {
    sections: permSectionsFor(isCompany),
    apart: apartPermsFor(isCompany),
    switchedOff,
    switchedOffLabels: labelsIn(switchedOff, drawn),
    clampedCount: drawn.filter(isClamped).length,
    drawnCount: drawn.length,
    rowState,
    rowShown,
    anyShown: drawn.some(rowShown),
    filter,
    setFilter,
    onlyMine,
    setOnlyMine,
  }
}
